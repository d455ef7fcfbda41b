/*
 * Runs on the worker thread and answers each request with the wordWork entry it names.
 */
import { answerRequests } from '@vantora/system/process/workerThread.ts';
import { wordWork } from './wordWork.ts';
import type { NamedWork } from './wordThread.ts';

answerRequests<NamedWork, unknown>(async ({ name, request }) => wordWork[name](request as never));
