/*
 * Shows where a video stands on its way to the share page and offers the next move. The page state
 * picks the view: progress, a hold, a failure, a button that adds a finished export, or the form
 * that makes one. A failure may lead back to adding, to a new render, or to sending the video
 * without the project's files. Adding and review requests go through the share operations, and
 * their buttons are off while the share is busy.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextLink } from '@vantora/kit/controls/TextLink.tsx';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import type { UploadStep } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { useState, type ReactNode } from 'react';
import { useMakerPages } from '../../account/paying/makerPages.ts';
import { useProjectExports } from '../../exports/projectExports.ts';
import { Note } from '../Note.tsx';
import { addVersion, requestReview } from '../shareOperations.ts';
import { uploadStepSentence, uploadWords, type SharePageState } from '../sharePage.ts';
import { useBusy, useSharing } from '../SharingContext.ts';
import { PrepareVideo, videoUnderWay } from './PrepareVideo.tsx';
import { TryWithFiles, VideoAlone } from './VideoAlone.tsx';

/**
 * The order is that of the progress bar, which divides the index by 3: preparing gives 0,
 * uploading 1/3, processing 2/3 and checking 1. Another step would need another divisor.
 */
const steps: UploadStep['step'][] = ['preparing', 'uploading', 'processing', 'checking'];

/** The video on its way to the page, what kept it off, or what it still needs. */
export function VersionCard({ leads, page }: { leads: boolean; page: SharePageState }) {
  switch (page.at) {
    // The video is already there, so the card has nothing to say.
    case 'on-page':
      return null;
    case 'exporting':
      return <Uploading step={page.step} />;
    case 'held':
      return <Held sentence={page.sentence} />;
    case 'failed':
      return <Failed leads={leads} {...page} />;
    case 'ready':
      return (
        <Row
          words={
            page.first
              ? "Your latest export isn't on the page yet."
              : 'The project changed since the version on the page.'
          }
        >
          <AddButton leads={leads} label="Add this version" />
        </Row>
      );
    // A wrong format is named before a changed project: when both are true, the words ask for an
    // MP4 and leave the change out.
    case 'export-first':
      return (
        <Prepare
          leads={leads}
          words={
            page.notMp4
              ? 'The review page takes MP4. Export an MP4 to add it here.'
              : page.changed
                ? 'The project changed since the version on the page. Export an MP4 to add it.'
                : 'Export an MP4 to add it here.'
          }
        />
      );
  }
}

function Uploading({ step }: { step: UploadStep }) {
  // A check that is held would otherwise show as a full bar that does not move, so it gets the
  // note instead.
  if (step.step === 'checking' && step.screening === 'held') return <Held sentence={uploadStepSentence(step)} />;
  // With 50 of 200 sent the bar stands at 0.25. A total of 0 would divide by zero, so it falls
  // back to the step's own place, 1/3.
  const isSending = step.step === 'uploading' && step.total > 0;
  return (
    <div role="status" className="mb-3 grid gap-2">
      <span className="figures">{uploadWords(step)}</span>
      <ProgressBar
        label="The new version"
        fraction={isSending ? step.sent / step.total : steps.indexOf(step.step) / 3}
      />
    </div>
  );
}

const Held = ({ sentence }: { sentence: string }) => (
  <div className="mb-3">
    <Note>{sentence}</Note>
  </div>
);

function Row({ words, children }: { words: string; children: ReactNode }) {
  return (
    <div className="mb-3 flex items-center gap-3">
      <span className="min-w-0 flex-1">{words}</span>
      {children}
    </div>
  );
}

/**
 * Serves the first try and the retry alike; just the label differs.
 */
function AddButton({ label, leads }: { label: string; leads: boolean }) {
  const { share } = useSharing();
  const isBusy = useBusy();
  return (
    <Button kind={leads ? 'go' : 'line'} disabled={isBusy} onClick={() => void addVersion(share)}>
      {label}
    </Button>
  );
}

/** Opens the settings and the render of a video for the page. */
function Prepare({ leads, words }: { leads: boolean; words: string }) {
  const { project } = useSharing();
  // A render begun elsewhere, or before the panel was closed, brings up its progress without a
  // press. If `isOpen` is still false when it leaves the line, the row comes back.
  const isUnderWay = videoUnderWay(useProjectExports(project.path)) !== undefined;
  const [isOpen, setOpen] = useState(false);
  if (isOpen || isUnderWay) return <PrepareVideo leads={leads} />;
  return (
    <Row words={words}>
      <Button kind={leads ? 'go' : 'line'} onClick={() => setOpen(true)}>
        Prepare video…
      </Button>
    </Row>
  );
}

/**
 * Taken from the page state itself, so the fields spread into Failed keep to what that state
 * carries.
 */
type Failure = Extract<SharePageState, { at: 'failed' }>;

function Failed({ action, leads, mayGoAlone, moderation, sentence }: Failure & { leads: boolean }) {
  // The link to the guidelines is left out while there are no pages to point to.
  const pages = useMakerPages();
  // A moderation block outranks the action: with 'retry' and `blocked` true, neither a retry nor a
  // new render is offered, and the notes below remain. Without a block, `mayGoAlone` decides
  // whether the retry is the one with files, next to the video-alone offer, or the plain one.
  const mayTry = action !== 'none' && !moderation?.blocked;
  return (
    <div className="mb-3 grid gap-2">
      <Note tone="failed">
        {sentence}
        {moderation && pages && (
          <>
            {' '}
            <TextLink href={pages.guidelines}>Content guidelines</TextLink>
          </>
        )}
      </Note>
      {moderation && <ModerationNotes {...moderation} />}
      {mayTry && action === 'retry' && (
        <div className="flex gap-2">
          {mayGoAlone ? <TryWithFiles leads={leads} /> : <AddButton leads={leads} label="Try again" />}
          {mayGoAlone && <VideoAlone />}
        </div>
      )}
      {mayTry && action === 'export' && <Prepare leads={leads} words="A new video may do." />}
    </div>
  );
}

/**
 * The strike warning does not depend on the review request and can stand beside any of its states.
 * The button shows while a review is 'available' and gives way to a sentence once the state is
 * 'requested' or 'resolved'.
 */
function ModerationNotes({ lastStrike, reviewRequest }: NonNullable<Failure['moderation']>) {
  const { share } = useSharing();
  const isBusy = useBusy();
  return (
    <>
      {lastStrike && <p>If another version is rejected, sharing new versions will be turned off for this account.</p>}
      {reviewRequest === 'requested' && <p role="status">Review requested. We'll show the result here.</p>}
      {reviewRequest === 'resolved' && <p>This version was reviewed again. You can share a new version.</p>}
      {reviewRequest === 'available' && (
        <div>
          <Button kind="line" disabled={isBusy} onClick={() => void requestReview(share)}>
            Request another review
          </Button>
        </div>
      )}
    </>
  );
}
