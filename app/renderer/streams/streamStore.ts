/*
 * Holds what the renderer knows of stream clips: the last status, the form, and one busy flag and
 * error for the commands. The status comes from events, from one delayed question and from the
 * answers to commands. Stored settings are merged into the form beneath the person's own changes,
 * and `connect` makes its request from that form. Commands that go through `act` exclude one
 * another; `stopWatching` goes past it.
 */
import type {
  StreamClipsStatus,
  StreamConnect,
  StreamOffers,
  StreamSettings,
} from '@vantora/studio-contracts/streams/streamStatus.ts';
import { create } from 'zustand';
import { openRecent, type RecentToOpen } from '../frame/project/openRecent.ts';
import { usePublish } from '../publish/publishStates.ts';
import { ACCOUNT } from '../publish/publishStore.ts';
import { failureSentence, noteError } from '../frame/reports.ts';

/** The form as it stands; it outlives the panel. */
export interface StreamDraft extends Omit<StreamSettings, 'channel'>, StreamOffers {
  channel: string;
  /**
   * Held until a connect comes back in a state other than "failed"; from then on `hasPassword`
   * alone tells that there is one.
   */
  password: string;
}

interface StreamState {
  status: StreamClipsStatus;
  draft: StreamDraft;
  /** What the person has changed: settings that are read later leave it alone. */
  touched: ReadonlySet<keyof StreamDraft>;
  busy: boolean;
  error: string | null;
}

export const useStreams = create<StreamState>(() => ({
  status: { state: 'off' },
  draft: {
    ...{
      channel: '',
      password: '',
      autoRecord: true,
      templates: true,
      overlay: 'auto',
      autoPost: false,
      vision: false,
    },
    ...{ hasPassword: false, canAutoPost: false, canSee: false },
  },
  touched: new Set(),
  busy: false,
  error: null,
}));

/** How it stands is asked once nobody waits for Home any more; until then nothing has gone on. */
const restMs = 1500;

export function followStreams(): () => void {
  // A status that is pushed is taken as newer than the answer to the question below. Once one has
  // come, even while the question is under way, that answer is dropped.
  let heard = false;
  const stop = desktop.streamClips.onStatus((status) => {
    heard = true;
    useStreams.setState({ status });
  });
  const timer = setTimeout(() => {
    desktop.streamClips
      .status()
      .then((status) => heard || useStreams.setState({ status }))
      .catch((failure: unknown) => noteError(failure, 'streams'));
  }, restMs);
  // Whoever follows must call this at the end, or the listener goes on writing to the store.
  return () => {
    clearTimeout(timer);
    stop();
  };
}

export function editDraft<Field extends keyof StreamDraft>(field: Field, value: StreamDraft[Field]): void {
  useStreams.setState(({ draft, touched }) => ({
    draft: { ...draft, [field]: value },
    touched: new Set([...touched, field]),
  }));
}

export async function readSettings(): Promise<void> {
  try {
    const { autoPost, channel, ...read } = await desktop.streamClips.settings();
    // The form is read again after the wait, so what was typed meanwhile counts as touched. Later
    // spreads win: with "a" typed and "b" stored, the channel stays "a".
    useStreams.setState(({ draft, touched }) => {
      // A missing channel becomes an empty string, and a stored wish to post shows as on only
      // where posting is possible.
      const stored = { ...read, channel: channel ?? '', autoPost: autoPost && read.canAutoPost };
      const kept = [...touched].map((field) => [field, draft[field]] as const);
      return { draft: { ...draft, ...stored, ...Object.fromEntries(kept) } };
    });
  } catch (failure) {
    useStreams.setState({ error: failureSentence(failure) });
  }
}

/** A clip is a project. */
export const openClip = (project: RecentToOpen): Promise<boolean> =>
  openRecent(project, { onError: (error) => useStreams.setState({ error }) });

/** One at a time. What fails stays to be read until the next one. */
export async function act(work: () => Promise<StreamClipsStatus>): Promise<void> {
  // A second call is dropped, not queued. The flag is set before the first wait, so two calls in a
  // row cannot both get through.
  if (useStreams.getState().busy) return;
  useStreams.setState({ busy: true, error: null });
  try {
    useStreams.setState({ status: await work() });
  } catch (failure) {
    useStreams.setState({ error: failureSentence(failure) });
  } finally {
    useStreams.setState({ busy: false });
  }
}

/** Waits for nothing: it also calls off a connect that gets no answer. */
export async function stopWatching(): Promise<void> {
  try {
    // `busy` is left as it is: a command still under way clears it in its own `finally`.
    useStreams.setState({ status: await desktop.streamClips.disconnect(), error: null });
  } catch (failure) {
    useStreams.setState({ error: failureSentence(failure) });
  }
}

export const connect = (): Promise<void> =>
  act(async () => {
    // What the form only shows is taken out here, so that `wish` holds just what may be sent.
    const { canAutoPost: _post, canSee: _see, hasPassword, password, ...wish } = useStreams.getState().draft;
    const hasChannel = usePublish.getState()[ACCOUNT]?.status?.connection.connected === true;
    // An empty password adds no key at all to the request. Posting is asked for only with a
    // connected channel, whatever the form says.
    const sent: StreamConnect = { ...wish, autoPost: wish.autoPost && hasChannel, ...(password && { password }) };
    const status = await desktop.streamClips.connect(sent);
    // After a failed state the password stays in the form for another try. A request that throws
    // does not get this far, so it stays then too.
    if (status.state !== 'failed')
      useStreams.setState(({ draft }) => ({
        draft: { ...draft, password: '', hasPassword: hasPassword || password !== '' },
      }));
    return status;
  });
