import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { create } from 'zustand';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { ClipTools } from './ClipTools.tsx';

/** The clip whose tools a key has opened. */
const useOpened = create<{ key: string | null }>(() => ({ key: null }));

export const openClipTools = (key: string) => useOpened.setState({ key });

/** How loud, how fast: over the clip, without a pointer. */
export function ChosenClipTools() {
  const key = useOpened((opened) => opened.key);
  const clip = useStudio(({ elements }) => elements.find((one) => keyOf(one) === key));
  if (!clip) return null;
  const anchor = document.querySelector(`[data-timeline-focus-id="${CSS.escape(keyOf(clip))}"]`);
  return (
    <Popover
      open
      onOpenChange={(open) => !open && useOpened.setState({ key: null })}
      aria-label={`Speed, level and fades of ${clip.label}`}
      side="top"
      anchor={anchor}
      // The key asks for the sound's level.
      initialFocus={() => document.querySelector<HTMLElement>('input[aria-label="Level"]:not([type="range"])')}
    >
      <ClipTools clip={clip} />
    </Popover>
  );
}
