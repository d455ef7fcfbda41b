/*
 * Shows sent text clamped to eight lines, with a button that opens and folds it. A layout effect
 * compares the paragraph's full height with its visible height, again after each resize, to decide
 * whether the button is needed.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { PromptText } from '../../composer/prompt/PromptText.tsx';

/** The person's words as they sent them; long ones fold. */
export function SentWords({ text }: { text: string }) {
  const words = useRef<HTMLParagraphElement>(null);
  const [open, setOpen] = useState(false);
  const [isCut, setCut] = useState(false);

  useLayoutEffect(() => {
    const element = words.current!;
    // Open text has no clamp to overflow, so measuring it would clear isCut; the folded result is
    // kept instead.
    if (open) return;
    // One pixel of slack absorbs rounding: 161 over 160 is not cut, 162 is.
    const measure = () => setCut(element.scrollHeight > element.clientHeight + 1);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [open, text]);

  return (
    <>
      <p
        ref={words}
        data-sent-words
        className={`break-words whitespace-pre-wrap select-text ${open ? '' : 'line-clamp-8'}`}
      >
        <PromptText text={text} />
      </p>
      {(isCut || open) && (
        <button
          type="button"
          aria-expanded={open}
          onClick={() => setOpen(!open)}
          className="mt-0.5 text-tool text-ink-3 hover:text-ink"
        >
          {open ? 'Show less' : 'Show more'}
        </button>
      )}
    </>
  );
}
