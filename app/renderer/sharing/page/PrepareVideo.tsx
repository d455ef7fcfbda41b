/*
 * Makes an MP4 for the share page, here or in the cloud, and follows it while it runs. The
 * project's exports are the source of truth: an MP4 in the line replaces the form with its
 * progress, whoever started it. Otherwise the form shows the settings, what stands in the way, and
 * the button that starts a render. The button stays off while another export is in line, the
 * project is busy, the place is still being asked about, or the local renderer is not available.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import { exportLabel } from '@vantora/studio-contracts/exports/exportLabel.ts';
import type { RenderEntry } from '@vantora/studio-contracts/exports/renderRecords.ts';
import { useState } from 'react';
import { ExportOptions } from '../../exports/ExportOptions.tsx';
import { useProjectExports, type ProjectExports } from '../../exports/projectExports.ts';
import { useAgentWorks } from '../../exports/useAgentWorks.ts';
import { useExportChoices } from '../../exports/useExportChoices.ts';
import { useRendererCheck } from '../../exports/useRendererCheck.ts';
import { systemWords } from '../../frame/platform.ts';
import { failureSentence } from '../../frame/reports.ts';
import { Note } from '../Note.tsx';
import { ChangePlace, PlaceChooser, useRenderPlace } from '../renderPlace.tsx';
import { renderVideo } from '../renderVideo.ts';
import { rendersOn } from '../shareSteps.ts';
import { useSharing } from '../SharingContext.ts';

/** Also one that was begun before the panel was closed, or beside it. */
export const videoUnderWay = ({ line }: Pick<ProjectExports, 'line'>): RenderEntry | undefined =>
  line.find(({ settings }) => settings.format === 'mp4');

/** Makes a video for the share page. Once it is there, the panel offers to add it. */
export function PrepareVideo({ leads }: { leads: boolean }) {
  const { project } = useSharing();
  const exports = useProjectExports(project.path);
  const { choices, film, joinRate, pick } = useExportChoices(project.path);
  const place = useRenderPlace();
  const renderer = useRendererCheck();
  const agentWorks = useAgentWorks(project.path);
  // Job id of the last render started from this form, so that failures of other exports are not
  // shown here. It is lost when the form goes away.
  const [mine, setMine] = useState<string>();
  const [failure, setFailure] = useState<string | null>(null);
  // An export in another format does not count. The form then stays, with its button off and a
  // line saying that an export is running.
  const running = videoUnderWay(exports);
  // With `mine` at 'b' and failed jobs 'a' and 'b', the error of 'b' is found. It stays until a
  // new render has started and its id has replaced this one.
  const failed = exports.failed.find(({ jobId }) => jobId === mine);
  // A failure to start comes before the error of an earlier job. Either one turns the button's
  // words into 'Try rendering again'.
  const problem = failure ?? failed?.error;
  // The format comes last so that it overrides the one in the person's choices. The options below
  // strip it from each pick, so the forced MP4 is not written back to those choices.
  const video = { ...choices, format: 'mp4' } as const;
  // The renderer check blocks the button just for a render on this computer; one in the cloud may
  // start with a damaged local renderer.
  const isHere = place.where === 'mac';

  async function prepare() {
    setFailure(null);
    try {
      // A local render skips the upload check. In the cloud a falsy answer starts nothing and sets
      // no failure, and the id is stored once the render has been accepted.
      if (isHere || (await place.checkUpload())) setMine(await renderVideo(project, place.where));
    } catch (reason) {
      setFailure(failureSentence(reason, 'The render could not start.'));
    }
  }

  // Comes after all the hooks, whose order must not change when a render begins or ends.
  if (running) return <Rendering entry={running} />;
  return (
    <div className="mb-3 grid gap-2">
      <FoldingSection title={`Settings · ${exportLabel(video, film)}`} defaultCollapsed>
        <ExportOptions
          choices={video}
          film={film}
          joinRate={joinRate}
          inCloud={!isHere}
          formats={['mp4']}
          onPick={({ format: _always, ...picked }) => pick(picked)}
        />
        <p className="pb-2 text-tool text-ink-3">Share links require MP4. Your original project is kept.</p>
      </FoldingSection>
      {exports.line.length > 0 && (
        <p role="status">An export is already running. Wait for it to finish before sharing.</p>
      )}
      {problem && <Note tone="failed">{problem}</Note>}
      {agentWorks && <p role="status">Preparation is unavailable while the project is busy.</p>}
      {renderer.state === 'unknown' && (
        <Note tone="waiting">
          Could not check the renderer. <TextButton onClick={renderer.again}>Check again</TextButton>
        </Note>
      )}
      {renderer.state === 'damaged' && (
        <Note tone="failed">Video preparation is unavailable. Reinstall Vantora to restore its renderer.</Note>
      )}
      <PlaceChooser place={place} />
      <Button
        kind={leads ? 'go' : 'line'}
        size="home"
        disabled={
          exports.line.length > 0 || agentWorks || place.ask !== undefined || (isHere && renderer.state !== 'available')
        }
        onClick={() => void prepare()}
      >
        {problem ? 'Try rendering again' : isHere ? `Render on this ${systemWords.computer}` : 'Render in the cloud'}
      </Button>
      {place.offered && (
        <p className="text-center text-tool text-ink-3">
          {rendersOn(place.where)}
          <ChangePlace place={place} />
        </p>
      )}
    </div>
  );
}

function Rendering({ entry: { cloud, jobId, progress, projectPath, queued } }: { entry: RenderEntry }) {
  const label = cloud ? 'Rendering in the cloud' : 'Rendering video';
  // Queued, or still at 0, shows 'Starting' with an empty bar. A progress of 42.4 reads 42% and
  // fills the bar to 0.424.
  const hasBegun = !queued && progress > 0;
  return (
    <div className="mb-3 grid gap-2">
      <p role="status" className="figures flex items-center gap-1.5">
        <Icon name={cloud ? 'cloud' : 'film'} size={15} />
        <span className="flex-1">{label}</span>
        <span className="text-ink-3">{hasBegun ? `${Math.round(progress)}%` : 'Starting'}</span>
      </p>
      <ProgressBar label={label} fraction={hasBegun ? progress / 100 : 0} />
      <p className="flex items-center gap-2 text-tool text-ink-3">
        <span className="flex-1">
          {cloud
            ? 'Keeps going if you close Vantora. Open Share again to pick it up.'
            : 'You can close this. Rendering keeps going while Vantora is open.'}
        </span>
        <Button kind="line" size="tool" onClick={() => void desktop.renders.cancel(projectPath, jobId)}>
          Cancel
        </Button>
      </p>
    </div>
  );
}
