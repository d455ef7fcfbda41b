/*
 * Answers requests for signatures with one signatureOf, so hashes of texts last from one request
 * to the next.
 */
import { answerRequests } from '@vantora/system/process/workerThread.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createSignatures } from './signature.ts';

const signatureOf = createSignatures();
answerRequests<Folder, string>((project) => signatureOf(project));
