/*
 * Turns a failed post into a status card. The view picks one entry from a table of screens, and
 * the failure's code then refines its words, badge and buttons. The ways on follow from what may
 * have happened: put the failure away, read the status first, go back to the export, or look on
 * the platform itself. Odd cases carry their code and status as a footnote. A full day also offers
 * the finished film in the file manager and tells when a shared limit resets.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { ExternalLinkButton } from '@vantora/kit/controls/ExternalLinkButton.tsx';
import { StatusCard } from '@vantora/kit/panels/StatusCard.tsx';
import type { PublishFailureView } from '@vantora/studio-contracts/publish/publishFailureView.ts';
import { useState, type ReactNode } from 'react';
import { systemWords } from '../../frame/platform.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { readFinished, useProjectExports } from '../../exports/projectExports.ts';
import { hasFileManager, showVideo } from '../../exports/exportFiles.ts';
import { platformWords } from '../platforms.data.ts';
import { type exportCodes, failureOf } from '../publishState.ts';
import { putAway, readStatus } from '../publishStore.ts';
import { BackToExport } from './BackToExport.tsx';
import type { ScreenProps } from './screenProps.ts';

/** What an export lacks, before anything has left. */
const exportProblems: Record<(typeof exportCodes)[number], { title: string; text: string }> = {
  no_export: {
    title: 'Export it first',
    text: 'There is no finished video of this project. Export an MP4, then publish it.',
  },
  export_stale: {
    title: 'Export it again',
    text: 'The project has changed since its last export. Export it as it is now, then publish it.',
  },
  export_not_mp4: { title: 'Export an MP4', text: 'The last export is no MP4. Export one, then publish it.' },
  video_unreadable: {
    title: 'Export it again',
    text: 'The exported video can’t be read. Export it again, then publish it.',
  },
  file_missing: {
    title: 'Export it again',
    text: 'The exported video isn’t where it was. Export it again, then publish it.',
  },
};
/** What the platform refuses though the form has let it pass. */
const fieldProblems: Record<string, { title: string; text: string }> = {
  invalid_title: { title: 'Change the title', text: 'It is too long, or has a character that can’t be stored.' },
  invalid_description: {
    title: 'Change the description',
    text: 'It is too long, or has a character that can’t be stored.',
  },
  invalid_tags: { title: 'Take some tags away', text: 'Together they are too long.' },
  invalid_thumbnail_at_seconds: {
    title: 'Choose the cover again',
    text: 'The film has become shorter: the frame that you chose is gone.',
  },
};
/**
 * Codes that speak of the account; under restricted, a code outside this set is told as a matter
 * for the workspace admin.
 */
const notYet = new Set(['approval_required', 'feature_disabled', 'feature_unavailable']);

interface Screen {
  badge: 'clock' | 'eye' | 'warn' | 'help' | 'cloudOff' | 'lock' | 'person' | 'download';
  tone?: 'waiting' | 'danger';
  title: string;
  text: ReactNode;
  actions: ReactNode;
  /** Tells the code, for whoever helps. */
  isOdd?: boolean;
}

/** One screen for each way in which a post does not go out: what happened, what is safe, and the way on. */
export function FailureScreen({ project, state, view }: ScreenProps & { view: PublishFailureView }) {
  const { path } = project;
  const { account, check, dayFull, limit, name } = platformWords[state.platform];
  const failure = failureOf(state);
  const code = failure?.code ?? '';
  // Puts the failure away at once, unlike the button below, which waits for a status read.
  const done = (words: string) => <Button onClick={() => putAway(path)}>{words}</Button>;
  // The failure is put away only if the status could be read. Otherwise the screen stays, so that
  // being offline or a server error doesn't vanish at a press that has changed nothing.
  const again = (
    <Button kind="solid" onClick={() => void readStatus(path).then((isRead) => isRead && putAway(path))}>
      Try again
    </Button>
  );
  // The cast adds undefined because the code may be one that the table lacks; the retry screen
  // tells its cases apart by that.
  const missing = exportProblems[code as keyof typeof exportProblems] as { title: string; text: string } | undefined;
  const field = fieldProblems[code];
  // The name to look for on the platform. Only YouTube's title is used; on the other platforms, or
  // while that title is empty, the project's name stands in.
  const title = state.platform === 'youtube' ? state.youtube.title || project.name : project.name;

  // Functions, so that a render builds just the screen it shows. The Record type turns a new
  // failure view without an entry into a type error; reconnect and no_channel are left out because
  // ConnectScreens has their cards.
  const screens: Record<Exclude<PublishFailureView, 'reconnect' | 'no_channel'>, () => Screen> = {
    // The shared limit is told when the status says quota_full, whatever the code is. Trying again
    // is no use today, so the buttons lead to the film and to the export.
    day_full: () => ({
      badge: 'clock',
      title: dayFull,
      text: <DayFull code={code} resetsAt={state.status?.resets_at} isShared={state.status?.quota_full === true} />,
      actions: (
        <>
          <ShowFilm project={project} />
          <BackToExport />
        </>
      ),
    }),
    // The texts differ in who has to act: after screening_timed_out the user can press Publish
    // again directly, otherwise only once a person has released the video.
    held: () => ({
      badge: 'eye',
      title: 'Held for review',
      text:
        code === 'screening_timed_out' ? (
          <Paragraphs>
            The content check took longer than expected, so this video hasn’t been posted. It won’t post on its own
            later.
            {'Press Publish again to try the check once more. It won’t upload again.'}
          </Paragraphs>
        ) : (
          <Paragraphs>
            Our content check flagged this video for a person to look at. It hasn’t been posted, and it won’t post on
            its own later.
            {'Once it’s released, open this project and press Publish again. It won’t upload again.'}
          </Paragraphs>
        ),
      actions: done('Got it'),
    }),
    // Offers no second try, only the way back to the export.
    rejected: () => ({
      badge: 'warn',
      title: 'This video can’t be published',
      text: `It didn’t pass Zentrik’s content check, so it won’t be posted to ${name}. Your project and export aren’t affected.`,
      actions: <BackToExport />,
    }),
    too_big: () => ({
      badge: 'warn',
      tone: 'danger',
      title: 'This video is over the limit',
      text: `This video is over the limit. ${limit} Trim it, or export at 1080p, then come back to publish.`,
      actions: <BackToExport />,
    }),
    // Three cases share this view. An export code such as no_export gets the download badge and
    // just the way to the export. A field code such as invalid_tags leads back to the form. Any
    // other code is told as an upload that broke off, in the danger tone and with the code below.
    retry: () => ({
      badge: missing ? 'download' : 'warn',
      ...(!missing && !field && { tone: 'danger', isOdd: true }),
      title: missing?.title ?? field?.title ?? 'Upload didn’t finish',
      text:
        missing?.text ??
        (field
          ? `${field.text} Nothing was posted.`
          : `The video didn’t reach ${name}, so nothing was posted. Your title and settings are saved.`),
      actions: missing ? (
        <BackToExport />
      ) : (
        <>
          <Button kind="solid" onClick={() => putAway(path)}>
            {field ? 'Back to the form' : 'Try again'}
          </Button>
          <BackToExport />
        </>
      ),
    }),
    // The video may already be out, and a second post would double it, so no button here tries
    // again; the user is sent to look for the title first. A failure with a job is told as
    // something gone wrong while posting, one without as a lost connection.
    unknown_outcome: () => ({
      badge: 'help',
      tone: 'waiting',
      isOdd: true,
      title: `Check your ${account} before trying again`,
      text: `${
        failure?.job
          ? `Something went wrong while posting. The video may already be on ${name}, so check your ${account} before trying again.`
          : `We lost the connection while posting, so the video may already be on ${name}.`
      } Look for “${title}” in ${check.place}. If it’s not there, you can publish again${state.platform === 'youtube' ? ' from the Publish page' : ''}.`,
      actions: (
        <>
          <ExternalLinkButton href={check.href}>Open {check.place}</ExternalLinkButton>
          {done('Done')}
        </>
      ),
    }),
    offline: () => ({
      badge: 'cloudOff',
      title: 'You’re offline',
      text: 'Connect to the internet to publish. Nothing was uploaded, and your settings are saved.',
      actions: again,
    }),
    server_error: () => ({
      badge: 'warn',
      tone: 'danger',
      isOdd: true,
      title: 'Something went wrong on our side',
      text: 'Zentrik couldn’t start the upload. Nothing was posted. Try again in a few minutes.',
      actions: (
        <>
          {again}
          <BackToExport />
        </>
      ),
    }),
    restricted: () => ({
      badge: 'lock',
      isOdd: code !== '',
      title: 'Publishing isn’t available',
      text: notYet.has(code)
        ? 'Publishing isn’t available for this account yet.'
        : 'Your workspace doesn’t allow publishing from Vantora. Ask a workspace admin.',
      actions: <BackToExport />,
    }),
    // With a job on the failure the post may have gone through, so the text asks for a look at the
    // account; without one it says that nothing was uploaded.
    signed_out: () => ({
      badge: 'person',
      title: 'Sign in to Vantora to continue',
      text: failure?.job
        ? `You’re signed out, so we can’t tell whether this video was posted. It may already be on ${name}, so check your ${account} before you press Publish again. Sign in to Vantora first.`
        : 'You’re signed out, so nothing was uploaded. Sign in to Vantora, then press Publish again.',
      actions: done('Done'),
    }),
  };
  // ConnectScreens draws these two. Leaving here also narrows the view to the keys of the table,
  // which the lookup below needs.
  if (view === 'reconnect' || view === 'no_channel') return null;
  // For an odd screen the footnote joins both values: request_failed with status 400 reads
  // "request_failed (400)".
  const { actions, badge, isOdd, text, title: heading, tone } = screens[view]();
  const footnote = view === 'offline' ? 'Retries on its own when the connection returns.' : undefined;
  return (
    <StatusCard
      badge={badge}
      tone={tone}
      title={heading}
      actions={actions}
      footnote={isOdd ? `${code || 'failed'} (${failure?.status ?? 0})` : footnote}
    >
      {text}
    </StatusCard>
  );
}

/**
 * Needs two children or more, because JSX hands over a single one bare and not as an array. That
 * is why the second paragraph of each text is a string in braces: as plain text it would run into
 * the first.
 */
function Paragraphs({ children }: { children: readonly ReactNode[] }) {
  return children.map((words, at) => (
    <p key={at} className={at ? 'mt-2' : undefined}>
      {words}
    </p>
  ));
}

/** Told as it was when the screen came up. */
const timeLeft = (until: number) => {
  // Never below 1, so a reset a few seconds away or already past reads "1 min". Of the longer
  // waits, 89 minutes give "89 min", and 90 are 1.5 hours and round to "2 h".
  const minutes = Math.max(1, Math.round((until - Date.now()) / 60_000));
  return minutes < 90 ? `${minutes} min` : `${Math.round(minutes / 60)} h`;
};

function DayFull({ code, isShared, resetsAt }: { code: string; isShared: boolean; resetsAt: string | undefined }) {
  const end = 'Your video is exported and stays where it is.';
  // Without the shared limit there is no reset time to tell, only that the channel's or the daily
  // limit is reached.
  if (!isShared && code !== 'quota_full')
    return `${
      code === 'channel_upload_limit'
        ? 'This channel has reached YouTube’s upload limit for today.'
        : 'The daily upload limit has been reached.'
    } Try again tomorrow. ${end}`;
  // NaN stands for a missing time, and Date.parse gives it for an unreadable one. The test at > 0
  // fails for both, so the sentence ends without a time.
  const at = resetsAt === undefined ? Number.NaN : Date.parse(resetsAt);
  const [wait] = useState(() => timeLeft(at));
  return (
    <>
      Vantora shares a daily YouTube upload limit across everyone. It resets at midnight Pacific
      {at > 0 && (
        <>
          , which is{' '}
          <b className="font-strong text-ink">
            {new Date(at).toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' })} your time (in {wait})
          </b>
        </>
      )}
      . {end}
    </>
  );
}

/** The finished film can go out by hand. */
function ShowFilm({ project }: Pick<ScreenProps, 'project'>) {
  const { finished } = useProjectExports(project.path);
  // Where there is no file manager the button is left out, and the way back to the export stands
  // alone.
  if (!hasFileManager()) return null;
  // The click doesn't wait for this, so what is thrown is caught inside and told as a notice;
  // otherwise it would end as an unhandled rejection.
  async function show() {
    try {
      if (!finished) await readFinished(project.path);
      const [newest] = finished ?? [];
      if (newest) showVideo(project, newest);
    } catch (failure) {
      noticeChannel('share').showNotice(failureSentence(failure), 'error');
    }
  }
  return (
    <Button kind="solid" onClick={() => void show()}>
      {systemWords.show}
    </Button>
  );
}
