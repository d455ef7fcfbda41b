import type { SnapshotSummary } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { CompositionApi } from '../api/compositionApi.ts';
import { observePreview } from '../previews/observePreview.ts';
import { previewForCard } from '../previews/cardPreview.ts';
import { eachAtOnce } from '../sending/eachAtOnce.ts';
import { summaryOf } from './remoteState.ts';

const mostCards = 60;
const mostAtOnce = 4;

/** The newest version of a project in the cloud. */
export interface Card {
  space: string;
  compositionId: string;
  snapshotId: string;
}

interface CardFacts {
  info: SnapshotSummary;
  /** The film's picture, as an address that pages may show. */
  preview: string | null;
  checkedAt: Epoch;
}

/** Who made the versions that a list of cloud projects shows, and their pictures. Kept while the app runs. */
export function createCardFacts() {
  const kept = new Map<string, CardFacts>();
  const idOf = ({ snapshotId, space }: Card) => `${space}\0${snapshotId}`;

  async function read(api: CompositionApi, { compositionId, snapshotId, space }: Card): Promise<CardFacts> {
    const info = summaryOf(await api.getSnapshot(space, compositionId, snapshotId));
    const preview = await observePreview('read', async () =>
      previewForCard(await api.getPreview(space, compositionId, snapshotId)),
    ).catch(() => null);
    return { info, preview: preview?.url ?? null, checkedAt: Date.now() };
  }

  return {
    known: (card: Card): CardFacts | undefined => kept.get(idOf(card)),
    /** Of the first ones of a list. One that cannot be read is left out. */
    async read(api: CompositionApi, cards: readonly Card[], signal: AbortSignal): Promise<void> {
      await eachAtOnce(cards.slice(0, mostCards), mostAtOnce, signal, async (card) => {
        try {
          kept.set(idOf(card), await read(api, card));
        } catch (failure) {
          noteError(failure, 'cloudCard');
        }
      });
    },
  };
}
