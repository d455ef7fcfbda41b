/*
 * Draws the pane that offers a film's look for reuse. The style progress it reads may belong to
 * any project, so it is narrowed to this film before the saving row is drawn above the card.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { SaveStyleCard } from '../styles/SaveStyleCard.tsx';
import { StyleSavingRow } from '../styles/StyleSavingRow.tsx';
import { useStyleProgress } from '../styles/useStyleProgress.ts';

/** What else can be had from a finished film: its look, for others. */
export function StyleTab({ project }: { project: RecentProject }) {
  const progress = useStyleProgress();
  // A save under way for another project counts as none here, so its row stays away.
  const running = progress?.at === 'running' && progress.projectPath === project.path ? progress : null;
  return (
    <div data-style-tab className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto px-3.5 pt-2 pb-3">
      <p className="text-read text-ink-2">
        Keep the look of this film, and have an agent give it to other films. Their words, timing and media stay.
      </p>
      {running && <StyleSavingRow running={running} whole />}
      <SaveStyleCard projectPath={project.path} projectName={project.name} showSaving={false} />
    </div>
  );
}
