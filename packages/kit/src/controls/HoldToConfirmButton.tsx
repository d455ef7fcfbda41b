/*
 * Runs `onConfirm` once a pointer or key has been held for the full time. Presses and releases
 * only move `phase` between idle and holding; the effect that watches it owns the timer, so
 * leaving the holding phase, or unmounting, cancels the wait.
 */
import { useEffect, useEffectEvent, useState, type ComponentPropsWithRef } from 'react';
import { classNames } from '../classNames.ts';

/**
 * Times both the timer and the growing bar, so the bar is full when the action fires.
 */
const holdMs = 900;
const returnMs = 200;
const holdKeys = new Set(['Enter', ' ']);

interface HoldProps extends Omit<ComponentPropsWithRef<'button'>, 'children'> {
  labels: Record<'idle' | 'holding' | 'confirmed', string>;
  /** Answers whether it went through; else it can be held again. */
  onConfirm: () => Promise<boolean | void>;
}

/** For what destroys: it happens only when the button was held for a moment, by pointer or key. */
export function HoldToConfirmButton({ className, labels, onConfirm, ...rest }: HoldProps) {
  const [phase, setPhase] = useState<keyof typeof labels>('idle');
  // Calls the newest `onConfirm` without being a dependency of the effect, so a render during the
  // hold does not restart the timer.
  const confirm = useEffectEvent(onConfirm);
  const start = () => setPhase((now) => (now === 'idle' ? 'holding' : now));
  // Only a hold can be stopped; letting go after the confirmation leaves that phase alone.
  const stop = () => setPhase((now) => (now === 'holding' ? 'idle' : now));

  useEffect(() => {
    if (phase !== 'holding') return;
    const again = () => setPhase('idle');
    const timer = setTimeout(() => {
      setPhase('confirmed');
      // Only a truthy answer keeps it confirmed. False, no answer or a rejection returns it to
      // idle.
      confirm().then((isDone) => isDone || again(), again);
    }, holdMs);
    // A window that loses the focus may never see the release, and the hold would run on to the
    // end.
    addEventListener('blur', again);
    return () => {
      clearTimeout(timer);
      removeEventListener('blur', again);
    };
  }, [phase]);

  return (
    <button
      type="button"
      {...rest}
      data-hold={phase}
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        // With capture the release arrives even outside the button. Events made by a script have
        // no active pointer, and capturing one would throw.
        if (event.isTrusted) event.currentTarget.setPointerCapture(event.pointerId);
        start();
      }}
      onPointerUp={stop}
      onPointerCancel={stop}
      onBlur={stop}
      onKeyDown={(event) => {
        if (!holdKeys.has(event.key)) return;
        event.preventDefault();
        // A key still held after a failed confirmation keeps repeating and would otherwise start
        // the next hold by itself.
        if (!event.repeat) start();
      }}
      onKeyUp={({ key }) => holdKeys.has(key) && stop()}
      className={classNames('relative isolate overflow-hidden', className)}
    >
      <i
        aria-hidden
        className="absolute inset-0 -z-1 origin-left bg-failed-soft transition-[scale] ease-linear"
        style={{
          scale: `${phase === 'idle' ? 0 : 1} 1`,
          transitionDuration: `${phase === 'idle' ? returnMs : holdMs}ms`,
        }}
      />
      {phase === 'confirmed' && (
        <i
          aria-hidden
          className="absolute inset-0 -z-1 scale-160 bg-danger opacity-0 transition duration-400 ease-out motion-reduce:hidden starting:scale-100 starting:opacity-60"
        />
      )}
      <span aria-live="polite">{labels[phase]}</span>
    </button>
  );
}
