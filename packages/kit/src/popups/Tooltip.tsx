import { cloneElement, useEffect, useId, useRef, useState, type ReactElement, type ReactNode } from 'react';
import { TooltipBubble } from './TooltipBubble.tsx';

interface TooltipProps {
  label: ReactNode;
  shortcut?: string | undefined;
  children: ReactElement<{ 'aria-describedby'?: string | undefined }>;
  /** Milliseconds of hover or keyboard focus before it opens. */
  delay?: number | undefined;
  side?: 'top' | 'right' | 'bottom' | 'left' | undefined;
  disabled?: boolean | undefined;
  /** Lets the label wrap, up to this many lines; without it the label stays on one. */
  lines?: number | undefined;
  /** A picture of the thing: the keyboard gets it at once, and any scroll takes it away. */
  glance?: boolean | undefined;
}

/** Whoever has read one tooltip is reading: the next opens at once. */
const warmth = { until: 0, milliseconds: 300 };

/**
 * A short label beside one element. The element passes `aria-describedby` on to the page. Every small button has one, so
 * nothing but the element is drawn until it is asked for.
 */
export function Tooltip({ children, delay = 400, disabled = false, glance = false, ...bubble }: TooltipProps) {
  const [open, setOpen] = useState(false);
  const [drawn, setDrawn] = useState(false);
  const wrapper = useRef<HTMLSpanElement>(null);
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined);
  const pointed = useRef(false);
  const id = useId();
  const shown = open && !disabled;

  useEffect(() => () => clearTimeout(waiting.current), []);

  useEffect(() => {
    if (!glance || !open) return;
    const close = () => setOpen(false);
    // The focus has scrolled to the element by then.
    const listening = setTimeout(() => addEventListener('scroll', close, { capture: true, passive: true }), 100);
    return () => {
      clearTimeout(listening);
      removeEventListener('scroll', close, { capture: true });
    };
  }, [glance, open]);

  function ask(after = delay) {
    clearTimeout(waiting.current);
    if (disabled) return;
    waiting.current = setTimeout(
      () => {
        setDrawn(true);
        setOpen(true);
      },
      performance.now() < warmth.until ? 0 : after,
    );
  }
  function leave() {
    clearTimeout(waiting.current);
    if (open) warmth.until = performance.now() + warmth.milliseconds;
    setOpen(false);
  }

  return (
    <span
      ref={wrapper}
      className="contents"
      // A screen that changes under a resting pointer brings things below it that nobody has pointed at.
      onPointerMove={({ pointerType }) => {
        if (pointed.current || pointerType === 'touch') return;
        pointed.current = true;
        ask();
      }}
      onPointerLeave={() => {
        pointed.current = false;
        leave();
      }}
      onPointerDown={leave}
      onFocus={(event) => event.target.matches(':focus-visible') && ask(glance ? 0 : delay)}
      onBlur={leave}
    >
      {cloneElement(children, { 'aria-describedby': shown ? id : children.props['aria-describedby'] })}
      {drawn && (
        <TooltipBubble
          {...bubble}
          id={id}
          open={shown}
          anchor={() => firstSeen(wrapper.current)}
          onDismiss={leave}
          onClosed={() => setDrawn(false)}
        />
      )}
    </span>
  );
}

/** What a tooltip is put around may have one of its own, for another reason. */
function firstSeen(element: Element | null): Element | null {
  return element?.matches('.contents') ? firstSeen(element.firstElementChild) : element;
}
