/*
 * Lists the rules of a brand kit, removes them one at a time in editing mode and takes a new one
 * in a text field. The draft belongs to the parent, which also decides through writeRule whether
 * one can be started from here. Both adding and removing hand setRules a complete new list, and
 * the busy flag of the kit store disables the remove buttons and marks the field meanwhile.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { setRules } from '../kitEdits.ts';
import { kitName, kitRules } from '../kitRecord.ts';
import { useKits } from '../kitStore.ts';
import { atRowEnd } from '../page/sectionParts.tsx';
import { kitSystemView } from './kitSystem.ts';

interface KitRulesProps {
  kit: BrandKit;
  editing: boolean;
  /** Of a new rule; nothing while none is written. */
  draft: string | undefined;
  /**
   * An empty text keeps the field open with nothing in it; undefined closes it.
   */
  setDraft: (draft: string | undefined) => void;
  /**
   * Without it neither the text for an empty list nor the button that starts a rule is drawn.
   */
  writeRule: (() => void) | undefined;
}

export function KitRules({ draft, editing, kit, setDraft, writeRule }: KitRulesProps) {
  const busy = useKits((kits) => kits.busy);
  // Rows are drawn from kitSystemView but removed from this list by their place, so both have to
  // run in the same order. Removing place 1 of three rules writes back the first and the third.
  const rules = kitRules(kit);

  /** What was typed stays until it is kept. */
  async function save() {
    // Blanks around the text are not kept: “ No red ” is written as “No red”.
    const rule = draft?.trim();
    // A draft of blanks alone closes the field without writing. Otherwise the field closes only if
    // setRules answers that it succeeded, so a refused rule can be sent again.
    if (!rule) setDraft(undefined);
    else if (await setRules([...rules, rule])) setDraft(undefined);
  }

  return (
    <div className="min-w-0">
      <h3 className="mb-1 text-tool text-ink-2">Rules</h3>
      {rules.length > 0 && (
        <p className="mb-1 text-tool text-ink-3">
          What the video maker must always do, or never do, for your brand. No rule is checked automatically yet.
        </p>
      )}
      {rules.length === 0 && draft === undefined && writeRule && (
        <p className="text-read text-ink-2">
          <b className="font-strong text-ink">No rules yet.</b>
          {` Rules tell the video maker what it must always or never do for ${kitName(kit)}, like “Never put the logo on a photo”.`}
        </p>
      )}
      <ul aria-label="Rules" className="text-read">
        {kitSystemView(kit).rules.map(({ stamp, statement }, place) => (
          <li key={place} className="group/item relative flex items-baseline gap-2 py-[3px]">
            <span className="min-w-0 flex-1 wrap-anywhere select-text">
              {statement}
              {stamp && <span className="block text-tool text-ink-3">{stamp}</span>}
            </span>
            {editing && (
              <Button
                size="tool"
                aria-label={`Remove rule: ${statement}`}
                disabled={busy}
                className={atRowEnd}
                onClick={() => void setRules(rules.toSpliced(place, 1))}
              >
                Remove
              </Button>
            )}
          </li>
        ))}
        {draft !== undefined && (
          <li className="mt-1">
            <Field
              autoFocus
              aria-label="New rule"
              placeholder="Never put the logo on a photo"
              value={draft}
              busy={busy}
              onChange={({ currentTarget }) => setDraft(currentTarget.value)}
              onKeyDown={(event) => {
                // While an input method is composing, Enter and Escape belong to it; acting on
                // them would save or drop a half-written word.
                if (event.nativeEvent.isComposing) return;
                if (event.key === 'Escape') {
                  // Escape ends here, so that it drops the draft without also reaching key
                  // handlers further up the tree.
                  event.stopPropagation();
                  setDraft(undefined);
                } else if (event.key === 'Enter') {
                  // Enter must not also set off the browser's own action for the key, such as
                  // submitting a form around the field.
                  event.preventDefault();
                  void save();
                }
              }}
            />
          </li>
        )}
      </ul>
      {draft === undefined && !editing && writeRule && (
        <Button className="mt-1 -ml-3 text-ink-2" onClick={writeRule}>
          Write a rule
        </Button>
      )}
    </div>
  );
}
