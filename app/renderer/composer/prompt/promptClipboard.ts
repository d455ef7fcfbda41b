import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { copyText } from '../../frame/copyText.ts';
import { plainWords, withoutMarks } from '../references/promptReference.ts';

/** What was last copied out of a prompt: other programs get its words, another prompt gets the pills back. */
let copied = { words: '', text: '' };

/** The same for a prompt that was sent. */
export function copyPrompt(text: string): Promise<boolean> {
  copied = { words: plainWords(text), text };
  return copyText(copied.words);
}

export const promptClipboard: Extension = [
  EditorView.clipboardOutputFilter.of((text) => {
    copied = { words: plainWords(text), text };
    return copied.words;
  }),
  EditorView.clipboardInputFilter.of((text) => (text && text === copied.words ? copied.text : withoutMarks(text))),
];
