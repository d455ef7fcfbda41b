/*
 * Shows license texts in a dialog, read only when a button is pressed. Both buttons go through
 * `show`, which differs only in the title and the function it reads with. The dialog opens after
 * the text has arrived; a failed read leaves it as it was and puts the reason in the row as its
 * hint.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';
import { SettingRow } from '../rows/SettingRow.tsx';

interface Licence {
  title: string;
  text: string;
}

/** What the app uses of others, in their own words. */
export function OpenSourceRow() {
  // Separate from isOpen, so closing the dialog does not empty its title and text.
  const [shown, setShown] = useState<Licence>();
  const [isOpen, setOpen] = useState(false);
  const [failure, setFailure] = useState<string>();
  // `read` is handed over as a bare function and called without its object, so it must not depend
  // on `this`.
  async function show(title: string, read: () => Promise<string>) {
    setFailure(undefined);
    try {
      // An empty text is replaced by a sentence, so the dialog never opens blank.
      setShown({ title, text: (await read()) || 'No models are on this computer yet. Each brings its license along.' });
      setOpen(true);
    } catch (reason) {
      setFailure(failureSentence(reason));
    }
  }
  return (
    <SettingRow setting="openSource" hint={failure}>
      <div className="flex gap-2">
        <Button kind="line" onClick={() => void show('FFmpeg license', desktop.licences.ffmpeg)}>
          FFmpeg license
        </Button>
        <Button kind="line" onClick={() => void show('Model licenses', desktop.licences.models)}>
          Model licenses
        </Button>
      </div>
      <Dialog
        open={isOpen}
        onOpenChange={setOpen}
        title={shown?.title}
        className="w-[640px]"
        actions={
          <Button kind="line" size="home" onClick={() => setOpen(false)}>
            Close
          </Button>
        }
      >
        <pre
          tabIndex={0}
          aria-label={shown?.title}
          className="mt-4 max-h-[60vh] overflow-y-auto rounded-control bg-sunk p-3 font-mono text-tool whitespace-pre-wrap select-text"
        >
          {shown?.text}
        </pre>
      </Dialog>
    </SettingRow>
  );
}
