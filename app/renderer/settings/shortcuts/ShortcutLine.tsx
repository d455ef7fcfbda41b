/*
 * Shows one shortcut with its key, and runs the exchange that gives it another. While a line is
 * capturing, a listener on the window hands each press to take, which asks captureKey what it
 * means and bindingVerdict whether the key is free. A free key is saved at once; a clash opens
 * ClashBar, which offers a swap or another try. The step is local to the line, while the key map
 * is read and written through keysNow and saveKeys.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { bindingVerdict, swapKeys, type BindingVerdict } from '@vantora/kit/keys/bindingVerdict.ts';
import { keyActions, shortcutScopes, type KeyActionId } from '@vantora/kit/keys/keyActions.data.ts';
import { KeyCaps } from '@vantora/kit/marks/KeyCaps.tsx';
import { useEffect, useRef, useState } from 'react';
import { keysNow, saveKeys } from '../../frame/personKeys.ts';
import { captureKey } from './captureKey.ts';
import { ScopeDot, type ShortcutRow } from './ScopeDot.tsx';

/**
 * Goes from idle to capturing, and from there back to idle or on to pending. A notice keeps the
 * capture open and explains why the last press was refused.
 */
type Step =
  | { at: 'idle' }
  | { at: 'capturing'; notice?: string }
  /** The wanted key is somebody else's. */
  | { at: 'pending'; key: string; clash: BindingVerdict };

/** A shortcut, and the way to another key for it. */
export function ShortcutLine({ row: { action, label, locked, scope, text } }: { row: ShortcutRow }) {
  const [step, setStep] = useState<Step>({ at: 'idle' });
  const field = useRef<HTMLButtonElement>(null);
  const isCapturing = step.at === 'capturing';

  // Depends on the flag and not on the whole step, so a new notice does not remove and add the
  // listener again.
  useEffect(() => {
    if (!isCapturing || !action) return undefined;
    const press = (event: KeyboardEvent) => {
      // Nobody else hears it: it is not meant as a command, and Escape leaves the capture alone.
      event.preventDefault();
      // Other listeners on the window are silenced too. Without this, the press could also reach
      // the one in the settings pane that picks a key on the picture.
      event.stopImmediatePropagation();
      // A key held down repeats, and would otherwise be judged again and again. When take has no
      // answer, as for Shift on the way to Shift+K, the step stays as it is, with its notice.
      if (!event.repeat) setStep((now) => take(event, action) ?? now);
    };
    // The capture phase comes before any handler on the page. Removal has to name the same phase,
    // or the listener would stay.
    window.addEventListener('keydown', press, { capture: true });
    return () => window.removeEventListener('keydown', press, { capture: true });
  }, [isCapturing, action]);

  return (
    <li className="border-t border-line py-2">
      <div className="flex min-h-control items-center gap-2.5">
        <ScopeDot scope={scope} />
        <span className="min-w-0 flex-1">
          <span>{label}</span> <span className="text-read text-ink-3">{shortcutScopes[scope]}</span>
          {locked && <span className="block text-read text-ink-3">{locked}</span>}
        </span>
        {step.at === 'capturing' && (
          <span role="status" className={classNames('text-read', step.notice ? 'text-waiting' : 'text-ink-2')}>
            {step.notice ?? 'Press the new key'}
          </span>
        )}
        {action ? (
          <button
            ref={field}
            type="button"
            aria-label={`${label}: change its key`}
            aria-pressed={isCapturing}
            onClick={() => setStep(isCapturing ? { at: 'idle' } : { at: 'capturing' })}
            onBlur={() => isCapturing && setStep({ at: 'idle' })}
            className="flex h-control min-w-16 flex-none items-center justify-center rounded-control bg-field px-2 inset-ring inset-ring-line-strong transition-shadow hover:inset-ring-line-control aria-pressed:outline-2 aria-pressed:-outline-offset-1 aria-pressed:outline-focus"
          >
            {isCapturing ? <span className="text-ink-3">…</span> : <KeyCaps combo={text} />}
          </button>
        ) : (
          <span className="flex min-w-16 justify-center px-2">
            <KeyCaps combo={text} />
          </span>
        )}
      </div>
      {action && step.at === 'pending' && (
        <ClashBar
          id={action}
          wanted={step.key}
          clash={step.clash}
          onStep={(next) => {
            // The bar goes, and the focus with it.
            field.current?.focus();
            // The button takes the focus before the bar and its focused control are removed. For
            // another try this also matters because leaving the button is what ends a capture.
            setStep(next);
          }}
        />
      )}
    </li>
  );
}

/**
 * Turns a press into the next step, or undefined when nothing should change. Saving happens in
 * here, and only when there is no clash.
 */
function take(event: KeyboardEvent, id: KeyActionId): Step | undefined {
  const { key, code, altKey, ctrlKey, metaKey, shiftKey } = event;
  const isAltGraph = event.getModifierState('AltGraph');
  const captured = captureKey({ key, code, altKey, ctrlKey, metaKey, shiftKey, isAltGraph }, id);
  if (captured.kind === 'nothing') return undefined;
  if (captured.kind === 'cancel') return { at: 'idle' };
  if (captured.kind === 'notice') return { at: 'capturing', notice: captured.text };
  // The map is read at the moment of the press and not taken from a render, so the verdict covers
  // changes made since then.
  const clash = bindingVerdict(keysNow(), id, captured.text);
  if (clash) return { at: 'pending', key: captured.text, clash };
  // The saved map is a copy in which only this action differs; the keys of all others are carried
  // over.
  saveKeys({ ...keysNow(), [id]: captured.text });
  return { at: 'idle' };
}

interface ClashBarProps {
  id: KeyActionId;
  wanted: string;
  clash: BindingVerdict;
  onStep: (step: Step) => void;
}

/**
 * Only a clash with another action can be swapped. A key that is kept for something else, or
 * cannot be used at all, offers a new capture instead.
 */
function ClashBar({ id, wanted, clash, onStep }: ClashBarProps) {
  const cancel = () => onStep({ at: 'idle' });
  function swap(other: KeyActionId) {
    // Without a result from swapKeys nothing is saved, and the bar closes all the same.
    const swapped = swapKeys(keysNow(), id, other);
    if (swapped) saveKeys(swapped);
    cancel();
  }
  return (
    <div
      role="alert"
      onKeyDown={(event) => {
        // Only Escape is handled. It is stopped here so that it closes the bar and does not also
        // act on what lies around it; other keys go on to the buttons.
        if (event.key !== 'Escape') return;
        event.preventDefault();
        event.stopPropagation();
        cancel();
      }}
      className="mt-2 flex items-center gap-2 rounded-panel bg-waiting-soft py-1.5 pr-2 pl-3 text-read text-waiting"
    >
      <span className="flex-1">
        {clash.kind === 'cannot' ? (
          <b className="font-title">{clash.reason}</b>
        ) : (
          <>
            <KeyCaps combo={wanted} /> {clash.kind === 'action' ? 'already runs' : 'is kept for'}{' '}
            <b className="font-title">{clash.kind === 'action' ? keyActions[clash.with].label : clash.owner}</b>.
          </>
        )}
      </span>
      {clash.kind === 'action' ? (
        <Button autoFocus kind="line" className="text-waiting! inset-ring-current!" onClick={() => swap(clash.with)}>
          Swap
        </Button>
      ) : (
        <Button
          autoFocus
          kind="line"
          className="text-waiting! inset-ring-current!"
          onClick={() => onStep({ at: 'capturing' })}
        >
          Try another
        </Button>
      )}
      <Button className="text-waiting!" onClick={cancel}>
        Cancel
      </Button>
    </div>
  );
}
