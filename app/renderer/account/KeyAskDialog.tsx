/*
 * Is open as long as there is an ask for a key, and clears that ask on each way out. Saving is
 * left to the form; after it the waiting work is taken up.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useEffect, useRef } from 'react';
import { closeKeyAsk, useKeyFor } from '../frame/keyAsk.ts';
import { KeyForm } from './KeyForm.tsx';

/** Something needs the person's own API key. Once it is saved, what they were doing goes on. */
export function KeyAskDialog() {
  const keyFor = useKeyFor();
  // The ask is already null when the dialog gives back the focus, so the last one is kept here for
  // its focus target.
  const last = useRef(keyFor);
  useEffect(() => {
    if (keyFor) last.current = keyFor;
  }, [keyFor]);
  return (
    <Dialog
      open={keyFor !== null}
      onOpenChange={(open) => open || closeKeyAsk()}
      finalFocus={() => last.current?.focus?.() ?? true}
      title="Your Zentrik API key"
      description="It pays for pictures, clips and voices that your plan doesn’t. It is kept on this computer."
    >
      <div data-key-hero className="mt-4">
        <KeyForm
          onSaved={() => {
            // Closing comes first, so an ask that the next step opens is not cleared again. keyFor
            // still holds the ask of this render.
            closeKeyAsk();
            keyFor?.then?.();
          }}
        >
          <Button size="home" onClick={closeKeyAsk}>
            Not now
          </Button>
        </KeyForm>
      </div>
    </Dialog>
  );
}
