/*
 * Shows a line of advice for the comment or draw tool while the film has no draft. Both wordings
 * are on the page and the container's width picks one: the short one up to 40rem.
 */
import { useStore } from 'zustand';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { commentDraftOf } from '../composer/comments/commentDraft.ts';

/** What the tool in hand is for, until the person has begun. */
export function PointHint() {
  const { path } = useFilm();
  const tool = useStudio(({ previewTool }) => previewTool);
  const begun = useStore(commentDraftOf(path), ({ draft }) => draft !== null);
  if (begun || tool === 'select') return null;
  // `select` has returned by now, so whatever is not `comment` gets the words for drawing.
  const [long, short] =
    tool === 'comment'
      ? ['Click the picture to pin a comment, or drag across the bar for a stretch', 'Click to pin a comment']
      : ['Draw on the video to show the agent what you mean', 'Draw to show the agent'];
  return (
    <span
      role="status"
      data-draw-hint={tool === 'draw' || undefined}
      className="min-w-0 truncate text-ink-3 in-[:fullscreen]:hidden"
    >
      <span className="@max-[40rem]:hidden">{long}</span>
      <span className="hidden @max-[40rem]:inline">{short}</span>
    </span>
  );
}
