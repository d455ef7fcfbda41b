import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { ElementName, SessionPage } from './elements.ts';

export type Targeted<Fields> = { target: ElementName | readonly ElementName[] } & Fields;

export interface OperationMeta {
  /** The id of an element that was added. */
  newId?: string;
  /** The id of an animation that was added. */
  animationId?: string;
}

/** The page's new text; one that answers nothing has edited the page that it was given. */
export type Outcome = void | string | { html: string; meta: OperationMeta };

export type Handlers<Operations> = {
  [Type in keyof Operations]: (page: SessionPage, fields: Operations[Type]) => Outcome;
};

/** An operation that was checked and cannot be done. */
export class ValidationFailure extends Error {
  override name = 'ValidationFailure';
  readonly code: 'E_ARC_NOT_ENABLED' | 'E_INVALID_ARGS' | 'E_UNKNOWN_OPERATION';
  readonly hint: string | undefined;
  constructor(code: ValidationFailure['code'], message: string, hint?: string) {
    super(message);
    this.code = code;
    this.hint = hint;
  }
}

/** Names that find nothing are passed over. */
export function targetsOf(page: SessionPage, target: ElementName | readonly ElementName[]): HtmlElement[] {
  return [...new Set([target].flat().map(page.lookUp))].filter((element) => element !== null);
}
