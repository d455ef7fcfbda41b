/*
 * Stands in for the script of a film that has no words, and offers three ways to get some:
 * dropping files, picking them, or asking in the chat. Dropped files are taken by the stage's
 * handlers, picked ones go to the film's edits.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { useRef } from 'react';
import { useAccount } from '../account/accountStore.ts';
import { askInChat } from '../composer/projectChat.ts';
import { track } from '../frame/reports.ts';
import { useStageDrop } from '../stage/useStageDrop.ts';
import { useFilm } from '../studio/FilmContext.ts';

/** A film without recordings has no words: here it gets some. */
export function EmptyScript() {
  const { edits, path } = useFilm();
  // The handlers go on the outer element, so that the whole place takes a drop; the flag only
  // changes the title.
  const { over, ...drop } = useStageDrop();
  // Without an account the text below makes no promise of transcription.
  const canHear = useAccount(({ account }) => account !== null);
  const picker = useRef<HTMLInputElement>(null);
  return (
    <div data-script-empty className="mx-2.5" {...drop}>
      <EmptyPlace
        title={over ? 'Drop to add' : 'Drop videos or audio'}
        actions={
          <span className="flex flex-col items-center gap-1.5">
            <Button
              kind="line"
              size="tool"
              onClick={() => {
                track('script_state:import');
                // The input is hidden, so the button presses it instead.
                picker.current!.click();
              }}
            >
              Import files
            </Button>
            <span className="text-ink-3">or</span>
            <Button
              kind="line"
              size="tool"
              data-ask-zibbo
              icon={<Zibbo size={16} />}
              onClick={() => {
                track('script_state:ask_zibbo');
                // The sentence is left open at its end: its subject is still to be named.
                askInChat(path, 'Make a clip in which somebody speaks, about ');
              }}
            >
              Ask Zibbo for a clip
            </Button>
          </span>
        }
      >
        {canHear
          ? 'Their words show here in a few seconds. Transcription is free, in any language.'
          : 'Their words show here, and the film is cut by them.'}
      </EmptyPlace>
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        accept="video/*,audio/*"
        aria-label="Choose a video or a recording"
        onChange={({ currentTarget }) => {
          void edits.onFileDrop([...(currentTarget.files ?? [])]);
          // Without this, picking the same file again would raise no change event. The files are
          // already copied into an array, as clearing empties the input's list.
          currentTarget.value = '';
        }}
      />
    </div>
  );
}
