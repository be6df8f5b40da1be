import { build } from '../../scripts/build.mjs';
import { setUp } from '../../scripts/setup.mjs';

/** The stories run what stands in the tree now. */
export default async function prepare() {
  setUp();
  await build();
}
