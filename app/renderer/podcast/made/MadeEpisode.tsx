/*
 * Lays out the column of a finished episode: summary, problems, blending, finishing, and then the
 * sections for cutting, captions, graphics, colour, chapters, clips and versions. The status prop
 * feeds nearly all of it, while the result of the last cut comes from the podcast store. The
 * workflow decides between a session with cameras and plain footage, which has no camera tiles,
 * speaker captions or colour; flags switch further sections. Closing the restyle panel raises a
 * counter in its fold's key, so React mounts that fold anew, and it starts shut.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { cutStyleOf } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import { silenceSettingOf } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { useFlag } from '../../frame/flags.ts';
import { EpisodeCaptions } from '../captions/EpisodeCaptions.tsx';
import { captionsSummary, SpeakerCaptions } from '../captions/SpeakerCaptions.tsx';
import { ClipsSection } from '../clips/ClipsSection.tsx';
import { CutFailure } from '../cut/CutFailure.tsx';
import { RestylePanel } from '../cut/RestylePanel.tsx';
import { GraphicsSection } from '../graphics/GraphicsSection.tsx';
import { madeSummary } from '../lines/madeSummary.ts';
import { usePodcast, type DoneStatus } from '../podcastStore.ts';
import { Problem } from '../Told.tsx';
import { useAct } from '../useAct.ts';
import { SavedNote } from '../who/SavedNote.tsx';
import { VersionsSection } from '../versions/VersionsSection.tsx';
import { CameraProblems } from './CameraProblems.tsx';
import { CameraTiles } from './CameraTiles.tsx';
import { Chapters } from './Chapters.tsx';
import { Colour } from './Colour.tsx';
import { JoinHere } from './JoinHere.tsx';
import { NameLabelsButton } from './NameLabelsButton.tsx';
import { Finishing } from './Finishing.tsx';
import { Fold } from './Fold.tsx';

/** The finished episode; every line opens where it stands. */
export function MadeEpisode({ project, status }: { project: Folder; status: DoneStatus }) {
  // Both blend and episode can be missing, hence the guards below: without a blend neither its
  // button nor JoinHere is drawn.
  const { blend, episode, workflow } = status;
  const isFootage = workflow === 'edit-footage';
  // Picks the result alone, so other changes to the page in the store do not redraw the whole
  // column through this hook.
  const result = usePodcast(project, (page) => page.result);
  // Serves the "Blend again" button, whose failure is shown below it. JoinHere has a useAct of its
  // own and reports its failures itself.
  const { act, busy, problem } = useAct();
  const hasGraphics = useFlag('desktop-footage-graphics');
  const hasClips = useFlag('desktop-podcast-clips');
  const canGrade = useFlag('desktop-podcast-grade');
  // Gates just the "Blend again" button here; JoinHere appears for a finished blend with at least
  // one blended cut, whatever this flag says.
  const hasPodcasts = useFlag('desktop-podcast');
  // Shut by its own buttons, too.
  const [restyles, setRestyles] = useState(0);
  // A silence setting that is no longer known by a label is shown by its stored value. Without an
  // episode this is undefined, and the fold has no summary.
  const pauses = episode && `${silenceSettingOf(episode.silence)?.label ?? episode.silence} pauses`;
  // With a style labelled "Lively" and a silence labelled "Short", footage reads "Short pauses"
  // and a session "Lively, short pauses". The `!` holds because pauses is a string whenever
  // episode is set.
  const cut = isFootage
    ? pauses
    : episode && `${cutStyleOf(episode.style)?.label ?? episode.style}, ${pauses!.toLowerCase()}`;
  // JoinHere reads its cuts again when its revision changes: after one of three blended cuts is
  // gone, the text ends in 2 instead of 3, which is enough.
  return (
    <div data-podcast-made>
      {!isFootage && <CameraTiles project={project} status={status} />}
      <p className="my-2 text-ink-2 select-text">{madeSummary(status, result)}</p>
      <CameraProblems rows={status.rows} />
      {blend?.state === 'done' && blend.again === true && hasPodcasts && (
        <Button
          size="tool"
          kind="line"
          data-podcast-blend-again
          busy={busy !== null}
          className="mb-2"
          onClick={() => void act('blend', () => desktop.podcast.blendAgain(project))}
        >
          Blend again
        </Button>
      )}
      {blend?.state === 'done' && blend.blended > 0 && (
        <JoinHere project={project} revision={`${blend.entryId} ${blend.blended}`} />
      )}
      <Problem>{problem}</Problem>
      <Finishing project={project} status={status} />
      <NameLabelsButton project={project} episode={episode} />
      <SavedNote project={project} hasEpisode />
      <CutFailure project={project} status={status} />
      <Fold key={`cut ${restyles}`} title="How it cuts" summary={cut}>
        <RestylePanel project={project} status={status} onClose={() => setRestyles(restyles + 1)} />
      </Fold>
      <EpisodeCaptions project={project} status={status} />
      {!isFootage && (
        <Fold title="Captions by speaker" summary={captionsSummary(status)}>
          <SpeakerCaptions project={project} status={status} />
        </Fold>
      )}
      {hasGraphics && <GraphicsSection project={project} isFootage={isFootage} />}
      {canGrade && !isFootage && <Colour project={project} status={status} />}
      <Chapters project={project} status={status} />
      {hasClips && <ClipsSection project={project} status={status} />}
      <VersionsSection project={project} status={status} />
    </div>
  );
}
