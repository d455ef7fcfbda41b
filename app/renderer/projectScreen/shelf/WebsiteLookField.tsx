import { Field } from '@vantora/kit/controls/Field.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { WebsiteLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import { useEffect, useRef, useState } from 'react';
import { failureSentence, track } from '../../frame/reports.ts';
import { useShelfSection } from '../../studio/layout/shelfSection.ts';
import { LookSummary } from './LookSummary.tsx';

type Reading =
  | { at: 'idle' }
  | { at: 'read'; look: WebsiteLook }
  | { at: 'reading'; host: string }
  | { at: 'failed'; why: string };

/** A look in the colours and the font of a website; it joins the others. */
export function WebsiteLookField({ onRead }: { onRead: () => Promise<void> }) {
  const [written, setWritten] = useState('');
  const [reading, setReading] = useState<Reading>({ at: 'idle' });
  const form = useRef<HTMLFormElement>(null);
  // It ends a list that scrolls, and answers below itself.
  useEffect(() => {
    if (reading.at === 'reading' || reading.at === 'failed') form.current!.scrollIntoView({ block: 'nearest' });
  }, [reading]);

  async function read() {
    if (reading.at === 'reading') return;
    const host = hostOf(written);
    if (!host) return setReading({ at: 'failed', why: 'Type a website, like example.com' });
    setReading({ at: 'reading', host });
    try {
      const look = await desktop.captions.readWebsite(written.trim());
      track('caption_website_matched');
      await onRead();
      setWritten('');
      setReading({ at: 'read', look });
      useShelfSection.setState({ item: look.id });
    } catch (failure) {
      setReading({ at: 'failed', why: failureSentence(failure, "Couldn't read that website") });
    }
  }

  return (
    <form
      ref={form}
      className="mt-3.5"
      onSubmit={(event) => {
        event.preventDefault();
        void read();
      }}
    >
      <Field
        size="tool"
        label="A look from a website"
        placeholder="example.com"
        inputMode="url"
        autoComplete="off"
        spellCheck={false}
        icon={<Icon name="globe" size={14} />}
        value={written}
        readOnly={reading.at === 'reading'}
        busy={reading.at === 'reading'}
        hint={reading.at === 'reading' ? `Reading fonts and colors on ${reading.host}` : undefined}
        error={reading.at === 'failed' ? reading.why : undefined}
        onChange={({ currentTarget }) => {
          setWritten(currentTarget.value);
          setReading({ at: 'idle' });
        }}
      />
      {reading.at === 'read' && <LookSummary look={reading.look} />}
    </form>
  );
}

/** Nothing where the words name no website. */
function hostOf(written: string): string | undefined {
  const text = written.trim();
  const whole = /^https?:\/\//i.test(text) ? text : `https://${text}`;
  if (/\s/.test(text) || !URL.canParse(whole)) return undefined;
  const { hostname } = new URL(whole);
  return /[.:]/.test(hostname) || hostname === 'localhost' ? hostname : undefined;
}
