import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { restyleLive, type Restyle } from '../preview/restyleLive.ts';
import type { EditParts } from './editParts.ts';

interface Draft {
  of: DomEditSelection;
  value: string;
  restyle: Restyle;
}

/** Looks that are shown while a field changes, and written when it is let go. One draft for each property. */
export function createStyleDrafts({
  link,
  commit,
}: Pick<EditParts, 'link'> & { commit: EditCallbacks['handleDomStyleCommitForSelection'] }) {
  const drafts = new Map<string, Draft>();

  return {
    preview(of: DomEditSelection, property: string, value: string): void {
      const film = link();
      if (!film) return;
      const before = drafts.get(property);
      drafts.set(property, {
        of,
        value,
        restyle: restyleLive(film, of.handle, { styles: { [property]: value || null } }),
      });
      before?.restyle.restore();
    },

    /** As one step. What is refused goes back to what was saved last. */
    async saveOn(of: DomEditSelection, properties: readonly string[]): Saved {
      const own = [...drafts].filter(
        ([property, draft]) => properties.includes(property) && draft.of.handle === of.handle,
      );
      if (own.length === 0) return { status: 'saved' };
      for (const [property] of own) drafts.delete(property);
      const saved = await commit(of, Object.fromEntries(own.map(([property, { value }]) => [property, value])));
      for (const [, { restyle }] of own) restyle[saved.status === 'saved' ? 'keep' : 'restore']();
      return saved;
    },

    /** Nothing of them is written: the hand has taken them back. */
    discard(of: DomEditSelection, properties: readonly string[]): void {
      for (const property of properties) {
        const draft = drafts.get(property);
        if (draft?.of.handle !== of.handle) continue;
        drafts.delete(property);
        draft.restyle.restore();
      }
    },
  };
}
