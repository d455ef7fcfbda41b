/*
 * Connects the publish panel with the desktop bridge: each action calls the bridge and folds the
 * answer into the state kept by project. Opening a panel starts the listeners, reads the status
 * and then fills the forms from what was sent last. A press checks the form, reads the status once
 * more and only then posts. Progress can arrive during any of these waits, so the state is read
 * again after them and changes build on the newest state.
 */
import { checkFields, checkSchedule } from '@vantora/studio-contracts/publish/publishFields.ts';
import {
  isPublishFailure,
  type PublishFailure,
  type PublishPlatform,
} from '@vantora/studio-contracts/publish/publishRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useAccount } from '../account/accountStore.ts';
import { noteError, track } from '../frame/reports.ts';
import {
  connectionOf,
  formOf,
  freshState,
  isTransient,
  publishView,
  timeCodes,
  withLastForm,
  withoutConnection,
  withProgress,
  withStatus,
  type InstagramForm,
  type LinkedinForm,
  type PublishState,
  type PublishView,
  type YoutubeForm,
} from './publishState.ts';
import { usePublish } from './publishStates.ts';

/** The account's own state, which belongs to no project. */
export const ACCOUNT = '';

/** A press overtakes a look that began before it. */
const presses = new Map<Folder, object>();
/**
 * Counts the sign-ins begun per key, so that a late answer to an older one can be told apart.
 */
const connects = new Map<Folder, number>();
/**
 * Set while the listeners are on, which also keeps them from being added twice.
 */
let stopListening: (() => void) | undefined;

/**
 * A key without state gets a fresh one that is not stored until something changes it.
 */
export const publishState = (key: Folder): PublishState => usePublish.getState()[key] ?? freshState();

/**
 * `next` receives the state as it is at this moment, so callers that have waited do not write back
 * an old copy.
 */
function change(key: Folder, next: (state: PublishState) => PublishState): void {
  usePublish.setState((all) => ({ ...all, [key]: next(all[key] ?? freshState()) }));
}
const patch = (key: Folder, fields: Partial<PublishState>) => change(key, (state) => ({ ...state, ...fields }));

/** Bridge calls answer their failures; one that throws all the same is a fault of the program. */
const answered = <Answer>(call: Promise<Answer | PublishFailure>): Promise<Answer | PublishFailure> =>
  call.catch((failure: unknown): PublishFailure => {
    // Becomes an ordinary failure with status 400, which isTransient does not count as passing.
    noteError(failure, 'publish');
    return { error_code: 'request_failed', status: 400 };
  });

function listen() {
  if (stopListening) return;
  // Keyed by the project that the message names, so a post is followed even when its panel was not
  // opened.
  const stop = desktop.publish.onProgress((told) => change(told.projectPath, (state) => withProgress(state, told)));
  /** What stood in the way is gone. */
  const again = (view: PublishView) => {
    // Goes through all projects, not just the open one. A failure is put away only once the status
    // could be read; otherwise it stays in view.
    for (const [key, state] of Object.entries(usePublish.getState()))
      if (publishView(state) === view) void readStatus(key).then((isRead) => isRead && putAway(key));
  };
  const online = () => again('offline');
  addEventListener('online', online);
  const stopAccount = useAccount.subscribe(({ account }, { account: before }) => {
    // Only the change to signed in counts, not each update of an account that already is.
    if (account?.state === 'signed-in' && before?.state !== 'signed-in') again('signed_out');
  });
  stopListening = () => {
    stop();
    stopAccount();
    removeEventListener('online', online);
    stopListening = undefined;
  };
}

/** `name`: of the project, for a first title. */
export async function openPublish(key: Folder, name: string): Promise<void> {
  // Before the first wait, so that no progress is missed while the status is read.
  listen();
  const { isSeeded } = publishState(key);
  // The state may have begun elsewhere, with what was told of a post.
  if (!isSeeded)
    change(key, ({ linkedin, youtube, ...state }) => ({
      ...state,
      youtube: { ...youtube, title: youtube.title || name },
      linkedin: { ...linkedin, text: linkedin.text || name },
    }));
  // `isSeeded` is asked again after the wait, as two openings may overlap. The first to get here
  // sets it before fetching, so the forms are filled once.
  if (!(await readStatus(key)) || key === ACCOUNT || publishState(key).isSeeded) return;
  patch(key, { isSeeded: true });
  for (const platform of publishState(key).status?.offered ?? []) {
    // A form that cannot be fetched is skipped and the other platforms go on. Touched marks are
    // read when the answer arrives, so words typed meanwhile stay.
    const last = await desktop.publish.lastForm(key, platform).catch(() => null);
    if (last) change(key, (state) => withLastForm(state, platform, last));
  }
}

/** Answers whether it could be read. */
export const readStatus = async (key: Folder, isQuiet = false): Promise<boolean> => !(await look(key, isQuiet));

async function look(key: Folder, isQuiet = false): Promise<PublishFailure | undefined> {
  // The token is compared by identity after the wait. If a press has replaced it, this answer is
  // older than the press and is dropped, unless there is no status at all yet.
  const began = presses.get(key);
  const answer = await answered(desktop.publish.status(key || null));
  const { status } = publishState(key);
  const isStale = presses.get(key) !== began && status !== null;
  if (!isPublishFailure(answer)) {
    if (!isStale) change(key, (state) => withStatus(state, answer));
    return undefined;
  }
  // With a status at hand, a quiet read or a lasting failure is only logged, so the panel keeps
  // its screen. The caller still gets the failure: a press stores a 401 itself.
  if (isStale || (status && (isQuiet || !isTransient(answer)))) console.warn('[publish status]', answer.error_code);
  else patch(key, { error: { failure: answer, from: 'read' } });
  return answer;
}

/**
 * The dismissed flag leads to the form of the new platform and not to its last result. The other
 * forms keep what is in them.
 */
export const choosePlatform = (key: Folder, platform: PublishPlatform) =>
  patch(key, { platform, attempted: false, error: null, progress: null, dismissed: true, timeRefused: null });

export function putAway(key: Folder): void {
  patch(key, { dismissed: true, error: null, progress: null });
  // Without a status the cleared panel would stay at 'loading', so it is read again.
  if (!publishState(key).status) void readStatus(key);
}

export function editYoutube(key: Folder, fields: Partial<YoutubeForm>): void {
  change(key, (state) => {
    // Only these three can be overwritten by a draft or an older form, so only they are marked.
    // Any edit takes back the refused time.
    const touched = Object.keys(fields).filter((field) => ['title', 'description', 'tags'].includes(field));
    return {
      ...state,
      youtube: { ...state.youtube, ...fields },
      touched: { ...state.touched, ...Object.fromEntries(touched.map((field) => [field, true])) },
      timeRefused: null,
    };
  });
}

export function editOther(
  key: Folder,
  platform: 'instagram' | 'linkedin',
  fields: Partial<InstagramForm> | Partial<LinkedinForm>,
): void {
  change(key, (state) => ({ ...state, [platform]: { ...state[platform], ...fields }, timeRefused: null }));
}

export async function press(key: Folder): Promise<void> {
  const before = publishState(key);
  if (before.submitting || !connectionOf(before)?.connected) return;
  // This snapshot is what is sent; edits made during the status read below do not reach the post.
  const form = formOf(before);
  const checked = checkFields(before.platform, form);
  const schedule = checkSchedule(form.scheduled_at, Date.now(), connectionOf(before)?.expiresAt);
  // Marks the attempt and stops before any call is made; the status is not read either.
  if ('error_code' in checked || 'error_code' in schedule) return patch(key, { attempted: true });
  // Must come before the read below. Older reads then find another token, while this press's own
  // read finds the same one.
  presses.set(key, {});
  const cleared = { attempted: false, error: null, timeRefused: null, progress: null, dismissed: true };
  patch(key, { ...cleared, submitting: true });
  const failure = await look(key);
  // Replaces an error that the read may have stored as 'read', since one from a press outlives
  // most good status answers.
  if (failure) return patch(key, { submitting: false, dismissed: false, error: { failure, from: 'press' } });
  const now = publishState(key);
  // An earlier post has turned up, which may be this very one.
  if (!now.submitting) return;
  // A full day stops only a YouTube post that goes out now; one with a time passes.
  const isFull = now.platform === 'youtube' && now.status?.quota_full === true && form.scheduled_at === undefined;
  // The platform or the connection may have changed during the read, and the form was made for the
  // earlier one.
  const isStillRight = now.platform === before.platform && connectionOf(now)?.connected && !isFull;
  if (!isStillRight) return patch(key, { submitting: false });
  const answer = await answered(desktop.publish.publish(key, form, before.platform));
  if (!isPublishFailure(answer)) {
    return change(key, (state) => ({
      ...state,
      ...{ submitting: false, dismissed: false, platform: answer.platform },
      // Its first steps may have been told before this answer.
      progress: state.progress ?? answer,
    }));
  }
  const { error_code: code } = answer;
  // From here on the press has failed. Declining leaves no trace, a refused time goes to the form,
  // and the rest become errors.
  patch(key, { submitting: false });
  if (code === 'publish_declined') return;
  if (timeCodes.has(code)) return patch(key, { timeRefused: code, attempted: true });
  // The page follows the post that is under way.
  if (code === 'already_publishing') return void readStatus(key, true);
  patch(key, { error: { failure: answer, from: 'press' }, dismissed: false });
  // The fresh status lets publishView choose between 'connect' and 'reconnect'.
  if (code === 'not_connected') await readStatus(key, true);
}

export async function connect(key: Folder, platform: PublishPlatform = 'youtube'): Promise<void> {
  const mine = (connects.get(key) ?? 0) + 1;
  connects.set(key, mine);
  patch(key, { connect: 'connecting', error: null });
  const answer = await answered(desktop.publish.connect(platform));
  // A newer sign-in has begun for this key, and its answer decides.
  if (connects.get(key) !== mine) return;
  if (isPublishFailure(answer)) return patch(key, { connect: 'idle', error: { failure: answer, from: 'read' } });
  if (answer.connected) {
    patch(key, { progress: null, error: null, dismissed: true });
    // Awaited before `connect` goes back to 'idle'. The other way round, the panel would show
    // 'connect' until the new status came.
    await readStatus(key);
  }
  patch(key, { connect: answer.timedOut ? 'timed_out' : 'idle' });
}

export const cancelConnect = () =>
  void desktop.publish.cancelConnect().catch((failure: unknown) => noteError(failure, 'publish'));

/** Answers the channel's name, an empty one where it had none; null when it is still connected. */
export async function disconnect(key: Folder, platform: PublishPlatform = 'youtube'): Promise<string | null> {
  // Read first, because the name is gone once the connection is removed from the status.
  const title = connectionOf({ platform, status: publishState(key).status })?.channelTitle ?? '';
  const answer = await answered(desktop.publish.disconnect(platform));
  if (isPublishFailure(answer)) {
    // Calling the question off is no failure, so it sets no flag, though it answers null as well.
    if (answer.error_code !== 'disconnect_cancelled') patch(key, { disconnectFailed: true });
    return null;
  }
  change(key, (state) => ({
    ...state,
    ...{ disconnectFailed: false, progress: null, error: null, dismissed: true },
    status: state.status && withoutConnection(state.status, platform),
  }));
  // The connection is already removed above. A quiet read that fails is only logged and leaves
  // that standing.
  await readStatus(key, true);
  return title;
}

/**
 * Description 'Ferry' with '0:00 Start' and '1:00 Sea' gives 'Ferry', a blank line, then the two
 * lines. An empty description adds no blank line, and without chapters the text comes back
 * untrimmed.
 */
const withChapters = (description: string, lines: readonly string[] = []): string =>
  lines.length > 0 ? [description.trim(), lines.join('\n')].filter(Boolean).join('\n\n') : description;

type Details = { title: string; description: string; tags: string[] };

/** Nothing of it goes over what the person has written. */
export function applyDraft(key: Folder, draft: Details): void {
  change(key, (state) => {
    // The form is on its way, so a draft that comes now changes nothing.
    if (state.submitting) return state;
    const { status, touched, youtube } = state;
    const lines = status?.chapterLines ?? [];
    return {
      ...state,
      hasChapters: touched.description ? state.hasChapters : lines.length > 0,
      youtube: {
        ...youtube,
        ...(!touched.title && draft.title && { title: draft.title }),
        ...(!touched.description && draft.description && { description: withChapters(draft.description, lines) }),
        ...(!touched.tags && draft.tags.length > 0 && { tags: draft.tags }),
      },
    };
  });
  track('publish_drafted');
}
