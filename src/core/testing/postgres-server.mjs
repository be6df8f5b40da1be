import { startPostgres } from '../../../scripts/postgres.mjs';

/** One server for all tests of a run. */
export default async function serve(project) {
  const server = await startPostgres();
  project.provide('postgresHost', server.host);
  return server.stop;
}
