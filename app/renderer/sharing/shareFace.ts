import type { ShareFace } from '@vantora/kit/share/shareFace.ts';
import type { UploadStep } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { SyncView } from '@vantora/studio-contracts/sync/projectSync.ts';
import { systemWords } from '../frame/platform.ts';
import { changesCount } from './sharePage.ts';
import { atStart, senderName } from './shareSteps.ts';

/** What the button tells beside its word: to those who hear it, and under a resting pointer. */
function syncWords(view: SyncView | null, isShared: boolean): { words?: string; hint?: string } {
  const shared = isShared ? { words: 'shared' } : {};
  switch (view?.at) {
    case 'both': {
      const mine = view.toSend > 0 ? `You have ${changesCount(view.toSend)}` : 'You changed it';
      return {
        words: 'both changed: choose what to keep',
        hint: `${mine} and ${senderName(view.sender)} uploaded a version. Share → Compare.`,
      };
    }
    case 'update': {
      const name = senderName(view.sender);
      return {
        words: `${name} uploaded a version to get`,
        hint: `${atStart(name)} uploaded a new version. Share → Get.`,
      };
    }
    case 'changes': {
      if (!isShared || view.toSend === 0) return shared;
      const changes = changesCount(view.toSend);
      return {
        words: `${changes} to upload`,
        hint: `${changes} on this ${systemWords.computer}. Share → Update to send them.`,
      };
    }
    case 'offline':
      return view.toSend > 0
        ? {
            words: `offline, ${changesCount(view.toSend)} to upload`,
            hint: `Offline. ${changesCount(view.toSend)} wait to upload.`,
          }
        : { words: 'offline', hint: "Offline. Share updates once you're back online." };
    case 'failed':
      return { words: 'sync failed', hint: "Sync didn't finish. Share → Sync details." };
    default:
      return shared;
  }
}

interface Shown {
  view: SyncView | null;
  isShared: boolean;
  /** Of the video that is rendered for the page, 0 to 100. */
  rendering: number | null;
  uploading: UploadStep | null;
  /** The page is being made or renewed. */
  isWorking: boolean;
}

/** The colours of sync are on the button beside it: one of the two speaks up. */
export function shareFace({ isShared, isWorking, rendering, uploading, view }: Shown): ShareFace {
  const { hint, words } = syncWords(view, isShared);
  const face = { name: words ? `Share, ${words}` : 'Share', tip: hint, tone: 'plain' } as const;
  const sent = uploading?.step === 'uploading' && uploading.total > 0 ? uploading.sent / uploading.total : null;
  if (sent !== null)
    return { ...face, label: `Sharing ${Math.floor(sent * 100)}%`, mark: { at: 'ring', fraction: sent } };
  // The percent of a render stands on the button of the exports.
  if (isWorking || uploading)
    return { ...face, label: 'Sharing', mark: { at: 'ring', fraction: (rendering ?? 0) / 100 } };
  return { ...face, label: 'Share', mark: { icon: 'share' } };
}
