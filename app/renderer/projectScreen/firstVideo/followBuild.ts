import type { OnboardingStatus } from '@vantora/studio-contracts/onboarding/onboardingStatus.ts';
import { isRefusal } from '@vantora/studio-contracts/refusal.ts';
import { currentProject } from '../../frame/project/projectSession.ts';
import { noteError } from '../../frame/reports.ts';
import { NO_ANSWER } from '../../player/player.ts';
import type { Film } from '../../studio/film.ts';
import { useFirstVideo } from '../../studio/buildState.ts';
import { handBack, type PressPlay } from './handBack.ts';

type BuiltFilm = Pick<Film, 'path' | 'player'> & { picture: Pick<Film['picture'], 'reload'> };

/**
 * Keeps the preview on the person's first video while its scenes land, and hands it back when it is finished. The film
 * before each load stays on the screen until the next is whole. Returns its stop.
 */
export function followBuild({ path, player, picture }: BuiltFilm, pressPlay?: PressPlay): () => void {
  const over = new AbortController();
  // An app that makes no first videos refuses to tell of them, which is no fault.
  const failed = (failure: unknown) => isRefusal(failure) || noteError(failure, 'first video');
  let isAcknowledged = false;
  let isHeard = false;
  /** What is due with the next whole picture. */
  let whenPainted: (() => void) | undefined;

  function runDue() {
    const due = whenPainted;
    whenPainted = undefined;
    due?.();
  }

  function acknowledge() {
    if (isAcknowledged || useFirstVideo.getState().status?.replay !== 'ready') return;
    isAcknowledged = true;
    desktop.onboarding.replayReady(path).catch(failed);
  }

  async function finish(status: OnboardingStatus) {
    await handBack(player, status, over.signal, pressPlay);
    if (over.signal.aborted) return;
    useFirstVideo.setState({ phase: 'idle' });
    await desktop.onboarding.handbackDone(path);
  }

  function follow(status: OnboardingStatus) {
    const { status: before, phase } = useFirstVideo.getState();
    const isFinished = status.state === 'done' && phase !== 'idle';
    useFirstVideo.setState({
      status,
      phase: status.state === 'running' ? 'building' : isFinished ? 'handback' : 'idle',
    });
    const newest = status.mountedNames?.at(-1);
    const landed =
      status.state === 'running' &&
      newest !== before?.mountedNames?.at(-1) &&
      status.sections?.find(({ name }) => name === newest);
    const wasReady = before?.replay === 'ready';
    const replays = status.replay === 'ready' ? !wasReady : wasReady && !isFinished;
    const hasEnded = phase === 'building' && status.state !== 'running';
    if (landed) whenPainted = () => player.visit(landed.start + landed.duration / 2);
    if (isFinished && phase === 'building') whenPainted = () => void finish(status).catch(failed);
    // It was finished while the person was elsewhere; the app still waits for the word.
    if (status.state === 'done' && !before) desktop.onboarding.handbackDone(path).catch(failed);
    if (landed || replays || hasEnded) picture.reload();
  }

  const stops = [
    desktop.onboarding.onEvent((status) => {
      if (status.projectPath !== path) return;
      isHeard = true;
      follow(status);
    }),
    player.onLoad(() => (isAcknowledged = false)),
    player.on('timeline-ready', ({ assetsReady }) => {
      if (!assetsReady) return;
      acknowledge();
      runDue();
    }),
    // Requests wait for the handback, and one of them may be what mends a film that does not answer.
    player.store.subscribe(({ failures }) => failures.includes(NO_ANSWER) && runDue()),
  ];
  // Only a first video can have begun before it was opened.
  const known = currentProject()?.film ? desktop.onboarding.status() : Promise.resolve([]);
  known.then((all) => {
    const own = all.find(({ projectPath }) => projectPath === path);
    if (own && !isHeard && !over.signal.aborted) follow(own);
  }, failed);
  return () => {
    over.abort();
    for (const stop of stops) stop();
    useFirstVideo.setState({ status: null, phase: 'idle' });
  };
}
