/*
 * Draws the bookmark button that saves an idea of the library or takes it out again. The shared
 * saved list decides which of the two a press does: a found id means remove, none means save. The
 * button never flips itself; it changes when the list in the store does. While a call runs,
 * further clicks are dropped.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { PromptTemplate } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { useRef, useState } from 'react';
import { track } from '../frame/reports.ts';
import { savedKey, useSaved, useSavedId } from './savedStore.ts';
import { saveFlight } from './saveFlight.ts';
import { savingOf, tellFailure, unsave } from './saving.ts';

interface SaveToggleProps {
  idea: { moment?: Moment; template?: PromptTemplate };
  name: string;
  /** Where the person is: "home", "library", "saved". */
  from: string;
}

/** Lies on a picture of the library. */
export function SaveToggle({ from, idea, name }: SaveToggleProps) {
  // Called for its effect, which has the saved list read; useSavedId by itself just looks in the
  // store.
  useSaved();
  const id = useSavedId(savedKey({ id: '', ...idea }));
  const [busy, setBusy] = useState(false);
  const button = useRef<HTMLButtonElement>(null);

  async function toggle(byKey: boolean) {
    setBusy(true);
    try {
      // Awaited here so that `finally` lifts busy after the removal, not at its start. unsave
      // tells its own failures.
      if (id !== undefined) return await unsave({ id }, from, byKey);
      await desktop.inspirations.save(savingOf(idea));
      track(`inspiration_saved:${from}`);
      saveFlight(button.current?.closest('[data-clip-card]')?.querySelector('img'));
    } catch (failure) {
      tellFailure(failure, "Couldn't save that");
    } finally {
      setBusy(false);
    }
  }
  return (
    <button
      ref={button}
      type="button"
      data-save-toggle
      aria-label={`Save to Inspirations: ${name}`}
      aria-pressed={id !== undefined}
      title={id === undefined ? 'Save to Inspirations' : 'Remove from Inspirations'}
      onClick={({ detail }) => busy || void toggle(detail === 0)}
      className="grid size-control place-items-center rounded-full bg-scrim-film text-film transition-colors aria-pressed:bg-film aria-pressed:text-on-film"
    >
      <Icon name="bookmark" size={15} />
    </button>
  );
}
