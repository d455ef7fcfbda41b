/*
 * Draws the part of the panel that deals with the version on the page, as the given mode decides.
 * A running update, a conflict, a choice already made, a video card and a film that has moved on
 * each have their own view. The update views share one pattern: a render place is created, handed
 * to the update press, and shown with a chooser. `leads` is passed down and decides whether the
 * main button is the green one.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { relativeTime } from '../../frame/relativeTime.ts';
import { ChangePlace, PlaceChooser, useRenderPlace } from '../renderPlace.tsx';
import { conflictSteps, rendersOn, updateRetry, updateSteps } from '../shareSteps.ts';
import { useUpdateBusy, useShare, useSharing, useUpdater } from '../SharingContext.ts';
import { StepList } from '../StepList.tsx';
import { SyncDoor } from '../SyncDoor.tsx';
import { usePercents } from '../usePercents.ts';
import { ChosenAnswer } from './ChosenAnswer.tsx';
import { useUpdatePress } from './useUpdatePress.ts';
import { VersionCard } from './VersionCard.tsx';
import type { VersionMode } from './versionMode.ts';
import { VideoAlone } from './VideoAlone.tsx';

interface PageVersionProps {
  mode: VersionMode;
  /** Nothing else is being done in the panel. */
  leads: boolean;
}

export function PageVersion({ leads, mode }: PageVersionProps) {
  switch (mode.at) {
    case 'none':
      return null;
    case 'run':
      return <UpdateRun leads={leads} />;
    case 'conflict':
      return <Conflict leads={leads} />;
    case 'choice':
      return <ChosenAnswer leads={leads} />;
    case 'card':
      return <VersionCard page={mode.page} leads={leads} />;
    case 'line':
      return <BehindLine line={mode.line} leads={leads} />;
  }
}

/**
 * While a step is running just the step list shows. Without one, the place, the retry button and
 * perhaps the video-alone offer appear.
 */
function UpdateRun({ leads }: { leads: boolean }) {
  const run = useUpdater();
  const isBusy = useUpdateBusy();
  const place = useRenderPlace();
  // A retry carries the files setting of the run it repeats, so it does not quietly become another
  // kind of update.
  const press = useUpdatePress(place, { files: run.files });
  // Needs both a failure and missing files. A version that failed with its files present gives a
  // falsy value, and the offer to send the video alone stays away.
  const mayGoAlone = useShare(({ status }) => status?.version?.failure && status.version.filesMissing);
  return (
    <div className="mb-3">
      <StepList
        label="Update's steps"
        steps={updateSteps(run, place.where, usePercents())}
        place={!run.step && <ChangePlace place={place} />}
      />
      {!run.step && (
        <>
          <PlaceChooser place={place} />
          <Button kind={leads ? 'go' : 'line'} size="home" className="w-full" disabled={isBusy} onClick={press}>
            {updateRetry(run)}
          </Button>
          {mayGoAlone && <VideoAlone />}
        </>
      )}
    </div>
  );
}

function Conflict({ leads }: { leads: boolean }) {
  const { sync } = useSharing();
  const { conflict } = useUpdater();
  // The mode and the sync view are read separately, so the view is checked again here. It also
  // narrows the type for the fields used below.
  if (sync?.view.at !== 'both') return null;
  // The time may be missing; an empty text then stands in for a relative time that could not be
  // worked out.
  const sentAgo = sync.view.sentAt ? relativeTime(Date.parse(sync.view.sentAt)) : '';
  return (
    <div className="mb-3">
      <StepList label="Update's steps" steps={conflictSteps({ ...sync.view, sentAgo, duringUpdate: conflict })} />
      <SyncDoor leads={leads} />
      <p className="pt-2 text-tool text-ink-3">People with the link still see the film as it was.</p>
    </div>
  );
}

interface BehindLineProps {
  line: Extract<VersionMode, { at: 'line' }>['line'];
  leads: boolean;
}

/** The film has moved on since the version that people see. */
function BehindLine({ leads, line: { detail, storyboard, title } }: BehindLineProps) {
  const isBusy = useUpdateBusy();
  const place = useRenderPlace();
  const source = useShare(({ status }) => status?.version?.source);
  // Decides whether to say where the render will run. With 'sync', or with a source that is
  // already 'ready', nothing has to be rendered and the words are left out; 'add-video' with a
  // source that is not ready shows them.
  const renders = storyboard !== 'sync' && source !== 'ready';
  // The same button serves both jobs, and this flag is what makes the press add a video to a
  // storyboard page.
  const press = useUpdatePress(place, { addVideo: storyboard === 'add-video' });
  return (
    <>
      <div className="mb-3 flex items-center gap-3">
        <span className="min-w-0 flex-1">
          <b className="block font-strong">{title}</b>
          <span className="block text-tool text-ink-3">{detail}</span>
          {renders && (
            <span className="block text-tool text-ink-3">
              {rendersOn(place.where)}
              <ChangePlace place={place} />
            </span>
          )}
        </span>
        <Button kind={leads ? 'go' : 'line'} disabled={isBusy || place.ask !== undefined} onClick={press}>
          {storyboard === 'add-video' ? 'Add video' : 'Update'}
        </Button>
      </div>
      <PlaceChooser place={place} />
    </>
  );
}
