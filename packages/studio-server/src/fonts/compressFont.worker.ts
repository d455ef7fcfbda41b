import { answerRequests } from '@vantora/system/process/workerThread.ts';
import { compress } from 'wawoff2';
import { createSlots } from '@vantora/studio-contracts/slots.ts';

const inTurn = createSlots(1);

// The library answers with a view of its own memory, which its next call writes over.
answerRequests<Uint8Array, Uint8Array>((font) => inTurn(async () => new Uint8Array(await compress(font))));
