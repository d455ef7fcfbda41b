import { Field } from '@vantora/kit/controls/Field.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useEffect, useRef } from 'react';
import { useShelfSection } from '../../studio/layout/shelfSection.ts';
import { LookSummary } from './LookSummary.tsx';
import { useWebsiteLook } from './useWebsiteLook.ts';

/** A look in the colours and the font of a website; it joins the others. */
export function WebsiteLookField({ onRead }: { onRead: () => Promise<void> }) {
  const { field, read, reading } = useWebsiteLook(async ({ id }) => {
    await onRead();
    useShelfSection.setState({ item: id });
  });
  const form = useRef<HTMLFormElement>(null);
  // It ends a list that scrolls, and answers below itself.
  useEffect(() => {
    if (reading.at === 'reading' || reading.at === 'failed') form.current!.scrollIntoView({ block: 'nearest' });
  }, [reading]);

  return (
    <form
      ref={form}
      className="mt-3.5"
      onSubmit={(event) => {
        event.preventDefault();
        void read();
      }}
    >
      <Field {...field} size="tool" label="A look from a website" icon={<Icon name="globe" size={14} />} />
      {reading.at === 'read' && <LookSummary look={reading.look} />}
    </form>
  );
}
