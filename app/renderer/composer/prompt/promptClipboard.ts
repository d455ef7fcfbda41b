import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { copyText } from '../../frame/copyText.ts';
import { currentProject } from '../../frame/project/projectSession.ts';
import { plainWords, withoutMarks } from '../references/promptReference.ts';

/**
 * What was last copied out of a prompt. Other programs get its words. A prompt of the same project gets the pills back;
 * in another one their files are not there.
 */
let copied: { words: string; text: string; project: string | undefined } | undefined;

function remember(text: string): string {
  copied = { words: plainWords(text), text, project: currentProject()?.id };
  return copied.words;
}

/** For a prompt that was sent. */
export const copyPrompt = (text: string): Promise<boolean> => copyText(remember(text));

export const promptClipboard: Extension = [
  EditorView.clipboardOutputFilter.of(remember),
  EditorView.clipboardInputFilter.of((text) =>
    text && text === copied?.words && copied.project === currentProject()?.id ? copied.text : withoutMarks(text),
  ),
];
