/*
 * Carries a typed address through the states idle, reading, and then read or failed, and derives
 * the props of the text field from them. `read` checks the text with `hostOf` before it asks the
 * desktop side, so a mistyped name costs no request. The host serves for the hint; the whole
 * trimmed text is what gets sent.
 */
import type { WebsiteLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import { useEffect, useRef, useState } from 'react';
import { failureSentence, track } from '../../frame/reports.ts';

type Read = WebsiteLook & { id: string };
type Reading =
  | { at: 'idle' }
  | { at: 'read'; look: Read }
  | { at: 'reading'; host: string }
  | { at: 'failed'; why: string };

/** Reads the colours and the font of a website that the person names. `onRead` hears of it unless they have left. */
export function useWebsiteLook(onRead: (look: Read) => unknown, first = '') {
  const [written, setWritten] = useState(first);
  const [reading, setReading] = useState<Reading>({ at: 'idle' });
  const isHere = useRef(true);
  useEffect(() => {
    // React's strict mode runs the cleanup once and then the effect again; without this line the
    // hook would count as left from then on.
    isHere.current = true;
    return () => void (isHere.current = false);
  }, []);

  async function read() {
    if (reading.at === 'reading') return;
    const host = hostOf(written);
    if (!host) return setReading({ at: 'failed', why: 'Type a website, like example.com' });
    setReading({ at: 'reading', host });
    try {
      const look = await desktop.captions.readWebsite(written.trim());
      if (!isHere.current) return;
      track('caption_website_matched');
      // Awaited, so the field stays read-only until the receiver is done, and a failure there
      // shows as a failed reading.
      await onRead(look);
      setWritten('');
      setReading({ at: 'read', look });
    } catch (failure) {
      setReading({ at: 'failed', why: failureSentence(failure, "Couldn't read that website") });
    }
  }

  return {
    reading,
    read,
    /** For the field that is written in. */
    field: {
      placeholder: 'example.com',
      inputMode: 'url',
      autoComplete: 'off',
      spellCheck: false,
      value: written,
      readOnly: reading.at === 'reading',
      busy: reading.at === 'reading',
      hint: reading.at === 'reading' ? `Reading fonts and colors on ${reading.host}` : undefined,
      error: reading.at === 'failed' ? reading.why : undefined,
      // Typing also takes away the last error or result.
      onChange({ currentTarget }: { currentTarget: HTMLInputElement }) {
        setWritten(currentTarget.value);
        setReading({ at: 'idle' });
      },
    } as const,
  };
}

/** Nothing where the words name no website. */
function hostOf(written: string): string | undefined {
  const text = written.trim();
  const whole = /^https?:\/\//i.test(text) ? text : `https://${text}`;
  if (/\s/.test(text) || !URL.canParse(whole)) return undefined;
  const { hostname } = new URL(whole);
  // "example.com/a" gives "example.com", while "example" has no dot and gives nothing. The colon
  // lets IPv6 addresses through.
  return /[.:]/.test(hostname) || hostname === 'localhost' ? hostname : undefined;
}
