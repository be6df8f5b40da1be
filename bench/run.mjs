/** `npm run bench`: the whole set-up, then the timings. */
import { build } from '../scripts/build.mjs';
import { run, setUp } from '../scripts/setup.mjs';

await run(async () => {
  setUp();
  await build(['window', 'host', 'bench']);
  await import('../dist/bench/main.js');
});
