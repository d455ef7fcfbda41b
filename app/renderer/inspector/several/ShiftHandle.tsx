/*
 * Draws nothing itself, but lends a press handler through the `NameHandle` context. Each movement
 * previews a new list, and the release either commits the last one or takes it back.
 */
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { NameHandle } from '@vantora/kit/controls/nameHandle.ts';
import { use, useLayoutEffect, useRef, type PointerEvent } from 'react';

interface ShiftHandleProps {
  values: readonly number[];
  least: number;
  most: number | undefined;
  step: number;
  onPreview: ((values: number[]) => void) | undefined;
  /** The movement was taken back. */
  onLeave: (() => void) | undefined;
  onCommit: (values: number[]) => void;
}

/** In a `PropertyRow`, before its fields: dragging the name changes each of several values by the same. */
export function ShiftHandle({ values, least, most = Infinity, step, onPreview, onLeave, onCommit }: ShiftHandleProps) {
  const lend = use(NameHandle);
  function drag(press: PointerEvent<Element>) {
    if (press.button !== 0) return;
    press.preventDefault();
    let latest: number[] | undefined;
    followPointer(press, {
      onMove({ x }, { shiftKey }) {
        // Twelve pixels at a step of 0.1 give 1.2, or 12 with Shift held.
        const by = Math.round(x) * step * (shiftKey ? 10 : 1);
        // Counted from the values at the press, so previews don't add up. Each is clamped by
        // itself: 90 and 50 moved by 20 under a limit of 100 give 100 and 70.
        latest = values.map((value) => Math.round(Math.min(most, Math.max(least, value + by)) * 100) / 100);
        onPreview?.(latest);
      },
      onEnd(kept) {
        // A press that never moved has no `latest` and calls neither.
        if (latest && kept) onCommit(latest);
        else if (latest) onLeave?.();
      },
    });
  }
  // The lent handler stays the same while this ref is renewed after each render, so a press finds
  // the current values.
  const pressed = useRef(drag);
  useLayoutEffect(() => void (pressed.current = drag));
  useLayoutEffect(() => lend?.((press) => pressed.current(press)), [lend]);
  return null;
}
