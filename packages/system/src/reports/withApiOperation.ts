import { AsyncLocalStorage } from 'node:async_hooks';
import { randomBytes, randomUUID } from 'node:crypto';

import { Refusal } from '@vantora/studio-contracts/refusal.ts';

import { marksOf } from './markFailure.ts';
import { noteError } from './noteError.ts';
import type { ReportFields } from './record.ts';

/** What one call of a page or one background job asks of services belongs together under one trace. */
export interface ApiOperation {
  name: string;
  attemptId: string;
  /** 32 hexadecimal digits, as the W3C trace context wants them. */
  traceId: string;
  began: number;
  requests: number;
  /** What it had to wait for, and the like; they go with its report. */
  fields: ReportFields;
}

const operations = new AsyncLocalStorage<ApiOperation>();

export function currentApiOperation(): ApiOperation | undefined {
  return operations.getStore();
}

export async function withApiOperation<Result>(name: string, work: () => Result | Promise<Result>): Promise<Result> {
  const operation: ApiOperation = {
    name,
    attemptId: randomUUID(),
    traceId: randomBytes(16).toString('hex'),
    began: performance.now(),
    requests: 0,
    fields: {},
  };
  try {
    return await operations.run(operation, work);
  } catch (failure) {
    // A refusal or a cancelled call went as it should.
    const expected = failure instanceof Refusal || (failure as Error | undefined)?.name === 'AbortError';
    if (!expected) noteError(failure, name, { ...operation.fields, ...marksOf(failure) });
    throw failure;
  }
}
