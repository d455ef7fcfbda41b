import { invertedEffects } from '@codemirror/commands';
import { StateEffect, StateField, type Extension } from '@codemirror/state';

export const setTools = StateEffect.define<readonly string[]>();

/** The tools of the message live in the editor, so that one undo takes back words and tools in the order they came. */
export const toolField = StateField.define<readonly string[]>({
  create: () => [],
  update: (tokens, { effects }) => effects.reduce((now, effect) => (effect.is(setTools) ? effect.value : now), tokens),
});

export const toolHistory: Extension = invertedEffects.of(({ effects, startState }) =>
  effects.some((effect) => effect.is(setTools)) ? [setTools.of(startState.field(toolField))] : [],
);
