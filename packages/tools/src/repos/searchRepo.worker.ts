/** Searches on a thread of its own; whoever started it ends it. */
import { parentPort } from 'node:worker_threads';
import type { FromSearch } from './runSearch.ts';
import { type RepoSearch, searchRepo } from './searchRepo.ts';

const tell = (message: FromSearch) => parentPort?.postMessage(message);

parentPort?.once('message', (search: RepoSearch) => {
  searchRepo(search, (lines) => tell({ lines })).then(
    (done) => tell({ done }),
    (failure: Error) => tell({ refusal: failure.message }),
  );
});
