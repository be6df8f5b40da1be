/** `npm run bench`: the whole set-up, then the timings. */
import { build } from '../scripts/build.mjs';
import { startPostgres } from '../scripts/postgres.mjs';
import { run, setUp } from '../scripts/setup.mjs';

await run(async () => {
  setUp();
  await build(['window', 'host', 'bench']);
  // The windows that the bench opens start here too, and need none.
  if (process.argv[2] !== 'window') process.env.PGHOST = (await startPostgres()).host;
  await import('../dist/bench/main.js');
});
