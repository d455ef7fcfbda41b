/*
 * Asks for a website's address and passes the look read from it to `onFound`, turned into a
 * `PickedLook` first. `useWebsiteLook` holds the field and the progress; the form only triggers
 * `read`.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useWebsiteLook } from '../shelf/useWebsiteLook.ts';
import { type PickedLook, websiteLook } from './pickedLook.ts';

export function WebsiteLookForm({
  first,
  onFound,
}: {
  first?: string | undefined;
  onFound: (look: PickedLook) => void;
}) {
  const { field, read, reading } = useWebsiteLook((look) => onFound(websiteLook(look)), first);
  return (
    <form
      aria-live="polite"
      className="mb-4 flex items-start gap-2"
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void read();
      }}
    >
      <Field {...field} aria-label="Website" icon={<Icon name="globe" size={14} />} className="flex-1" />
      <Button type="submit" kind="line" busy={reading.at === 'reading'}>
        {reading.at === 'reading' ? 'Reading' : 'Read'}
      </Button>
    </form>
  );
}
