/*
 * Shows the waiting addresses as removable chips in front of a text input. Chips and typed text
 * both live in the share's store, so they outlast this component and the invite form works on the
 * same values. A separator at the end turns the typed text into chips; text without one stays a
 * draft until the form is submitted and `queueEmails` splits it.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { fieldBox, fieldFocus } from '@vantora/kit/controls/fieldLook.ts';
import { classNames } from '@vantora/kit/classNames.ts';
import { splitEmails } from '../grants.ts';
import { useShare, useSharing } from '../SharingContext.ts';

/** Addresses that will be invited, and the one that is typed. */
export function EmailChips({ disabled, autoFocus }: { disabled: boolean; autoFocus?: boolean }) {
  const { share } = useSharing();
  const emails = useShare(({ pendingEmails }) => pendingEmails);
  const typed = useShare(({ emailDraft }) => emailDraft);

  function type(text: string) {
    // A separator ends an address; what is none stays to be mended.
    const found = /[\s,;]$/.test(text) ? splitEmails(text) : { emails: [], invalid: [] };
    // The text moves as a whole or not at all: one invalid piece among good ones keeps everything
    // in the field. The Set drops an address that is already a chip and keeps the order of the
    // rest.
    const isWhole = found.emails.length > 0 && found.invalid.length === 0;
    share.set(
      isWhole ? { pendingEmails: [...new Set([...emails, ...found.emails])], emailDraft: '' } : { emailDraft: text },
    );
  }

  return (
    <div
      className={classNames(
        fieldBox(disabled ? 'disabled' : 'plain'),
        fieldFocus,
        'min-h-[34px] flex-wrap p-1.5 gap-1',
      )}
    >
      {emails.map((email) => (
        <span key={email} className="flex h-[22px] max-w-full items-center gap-1 rounded-clip bg-press pl-2 text-tool">
          <span className="truncate">{email}</span>
          <button
            type="button"
            aria-label={`Remove ${email}`}
            disabled={disabled}
            onClick={() => share.set({ pendingEmails: emails.filter((one) => one !== email) })}
            className="grid size-5 flex-none place-items-center rounded-clip text-ink-3 hover:text-ink"
          >
            <Icon name="close" size={12} />
          </button>
        </span>
      ))}
      <input
        type="text"
        inputMode="email"
        autoComplete="off"
        autoFocus={autoFocus}
        aria-label="Email addresses"
        placeholder={emails.length === 0 ? 'name@example.com' : undefined}
        disabled={disabled}
        value={typed}
        onChange={({ target }) => type(target.value)}
        onKeyDown={({ key }) => {
          // Only an empty field gives up its last chip, so that deleting typed text does not touch
          // the chips.
          if (key === 'Backspace' && typed === '') share.set({ pendingEmails: emails.slice(0, -1) });
        }}
        className="h-[22px] min-w-10 flex-1 bg-transparent px-1 text-tool outline-none placeholder:text-ink-3"
      />
    </div>
  );
}
