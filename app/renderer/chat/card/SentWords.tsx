import { Fragment, useLayoutEffect, useRef, useState } from 'react';
import { pillLook, pillName, titleOf } from '../../composer/prompt/pills.ts';
import { readToken, tokenPattern } from '../../composer/references/promptReference.ts';

/** The person's words as they sent them; long ones fold. */
export function SentWords({ text }: { text: string }) {
  const words = useRef<HTMLParagraphElement>(null);
  const [open, setOpen] = useState(false);
  const [isCut, setCut] = useState(false);

  useLayoutEffect(() => {
    const element = words.current!;
    if (open) return;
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
        {text.split(tokenPattern).map((part, place) => {
          const reference = readToken(part);
          if (!reference) return <Fragment key={place}>{part}</Fragment>;
          return (
            <span key={place} title={titleOf(reference)} className={pillLook}>
              <span className="truncate">{pillName(reference)}</span>
            </span>
          );
        })}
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
