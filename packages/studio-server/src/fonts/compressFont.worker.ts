import { answerRequests } from '@vantora/system/process/workerThread.ts';
import { compress } from 'wawoff2';

answerRequests<Uint8Array, Uint8Array>((font) => compress(font));
