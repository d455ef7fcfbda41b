import type { BrokerAnswer, BrokeredRun } from './broker.ts';
import { RunFailure, runFileForBytes } from './runFile.ts';
import { answerRequests } from './workerThread.ts';

answerRequests<BrokeredRun, BrokerAnswer>(async ({ program, args, options }, { signal }) => {
  try {
    return await runFileForBytes(program, args, { ...options, signal });
  } catch (failure) {
    if (!(failure instanceof RunFailure)) throw failure;
    const { message, reason, code, signal: endedBy, stdout, stderr } = failure;
    return { message, facts: { reason, code, signal: endedBy, stdout, stderr } };
  }
});
