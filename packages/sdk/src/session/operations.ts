import { elementOperations, type ElementOperations } from './elementOperations.ts';
import type { SessionPage } from './elements.ts';
import { ValidationFailure, type Handlers, type OperationMeta, type Outcome } from './operationKinds.ts';
import { scriptOperations, type ScriptOperations } from './scriptOperations.ts';
import { timingOperations, type TimingOperations } from './timingOperations.ts';

export type Operations = ElementOperations & TimingOperations & ScriptOperations;

/** A change of a composition's text. Whatever it does not concern keeps its bytes. */
export type SessionOperation = { [Type in keyof Operations]: { type: Type } & Operations[Type] }[keyof Operations];

const handlers: Handlers<Operations> = { ...scriptOperations, ...timingOperations, ...elementOperations };

/** The page is used up by it, also where it throws. */
export function runOperation(
  page: SessionPage,
  { type, ...fields }: SessionOperation,
): { html: string; meta?: OperationMeta } {
  if (!Object.hasOwn(handlers, type))
    throw new ValidationFailure('E_UNKNOWN_OPERATION', `Unknown operation "${type}".`);
  const outcome = (handlers[type] as (page: SessionPage, fields: object) => Outcome)(page, fields);
  return typeof outcome === 'object' ? outcome : { html: typeof outcome === 'string' ? outcome : page.text() };
}
