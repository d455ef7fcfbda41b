import { answerRequests } from '@vantora/system/process/workerThread.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createSignatures } from './signature.ts';

answerRequests<Folder, string>(createSignatures());
