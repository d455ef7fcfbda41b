import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { askAbout, useOpenScript, useRemoveBackground } from './clipWishes.ts';

/** The part of a clip's menu that leads to the chat, to its words and to the picture tools. */
export function WishItems({ clip, refused }: { clip: TimelineElement; refused: string | null }) {
  const openScript = useOpenScript(clip);
  const removeBackground = useRemoveBackground(clip);
  return (
    <>
      <MenuItem onClick={() => askAbout(clip)}>Ask about it</MenuItem>
      {openScript && <MenuItem onClick={openScript}>Script</MenuItem>}
      {removeBackground && (
        <MenuItem blocked={refused} disabled={clip.timelineLocked} onClick={removeBackground}>
          Remove background
        </MenuItem>
      )}
    </>
  );
}
