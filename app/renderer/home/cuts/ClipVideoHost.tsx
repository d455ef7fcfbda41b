import type { ReferenceOf } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { create } from 'zustand';
import { later } from '../../frame/screens/later.tsx';

export interface OpenedVideo {
  /** The one that it was opened from. */
  moment: string;
  /** Puts a stretch of it into the prompt. */
  onUse: (cut: ReferenceOf<'film'>) => void;
}

const load = async () => (await import('./ClipVideoDialog.tsx')).ClipVideoDialog;
const Dialog = later(load);

export const useClipVideo = create<{ opened: OpenedVideo | null }>(() => ({ opened: null }));
/** Somebody is about to open it. */
export const warmClipVideo = (): void => void load();

export function ClipVideoHost() {
  const opened = useClipVideo((video) => video.opened);
  return opened && <Dialog {...opened} />;
}
