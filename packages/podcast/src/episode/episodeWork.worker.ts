/*
 * Answers requests on a worker thread by running the episodeWork method that each names.
 */
import { answerRequests } from '@vantora/system/process/workerThread.ts';
import type { NamedEpisodeWork } from './episodeThread.ts';
import { episodeWork } from './episodeWork.ts';

answerRequests<NamedEpisodeWork, unknown>(async ({ name, request }) => episodeWork[name](request as never));
