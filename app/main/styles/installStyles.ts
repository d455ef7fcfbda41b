/*
 * Connects the saving of styles to the app: page calls come in as `styles:` handlers, and a
 * running extraction is tied to project moves, to other work and to quitting. The library and the
 * runs both come from `stylesOf`, so the handlers, the move listener and the quit question work on
 * the same state. An extraction goes from the person's page through the folder check and a paid
 * wish into `runs.start`, which is given a model function bound to the project. Saving, renaming
 * and removing are refused unless the call comes from that page.
 */
import { findStyleSources } from '@vantora/styles/extraction/findSources.ts';
import type { AskModel } from '@vantora/styles/extraction/stylePass.ts';
import type { stylesBridge } from '@vantora/studio-contracts/bridge/areas/styles.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { askModel } from '@vantora/tools/vision/askModel.ts';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { wishedModelGateway } from '../making/modelGateway.ts';
import { paidWishes } from '../making/paidWishes.ts';
import { projectsOf } from '../projects/projectService.ts';
import { isPersonsPage } from '../server/isPersonsPage.ts';
import { stylesOf } from './styleService.ts';

/** Its answers are long. */
const reader = { doing: 'Saving a style', name: 'the style reader', timeoutMs: 400_000 };

/** A link for one project may be in an agent's hands, and the styles are the person's. */
function assertPersons(event: CallEvent): void {
  if (!isPersonsPage(event)) throw new Refusal('Open the project in the app to save its style.');
}

export function installStyles(host: Host): void {
  const { handlers, joints, quit, shell } = host;
  const { library, runs } = stylesOf(host);
  const { open } = projectsOf(host);

  // The move is heard in two steps: the outer function gets the old folder, and the one it returns
  // gets the new. Without a new folder, or with the same one, there is nothing to follow.
  joints.hear('projectMove', async (from) => async (at) => {
    if (at === undefined || at === from) return;
    runs.follow(from, at);
    await library.follow(from, at);
  });
  // What a run writes lies where the Storage settings clear.
  joints.hear('work', () => (runs.isBusy() ? 'the saving of a style' : undefined));
  // `runs.isBusy` and, below, `runs.end` are handed over without their object, so neither may
  // depend on `this`.
  quit.hold({
    name: 'styles',
    holds: runs.isBusy,
    question: 'The style of a film is being saved. Quit and stop it?',
    keep: 'Keep saving',
  });
  quit.step('work', 'styles', runs.end);

  // The project is bound first and the question comes later, so that a run can ask without knowing
  // the project or the host. The gateway is made anew for each question, and the question's own
  // signal is passed on so that stopping it reaches the model call.
  const modelFor =
    (project: Folder): AskModel =>
    (question) =>
      askModel(question, {
        ...{ reader, signal: question.signal, run: { jobId: '', project } },
        gateway: wishedModelGateway(host),
        forbidden: () => null,
      });

  handlers.add({
    'styles:list': () => library.list(),
    'styles:ofProject': async (_event, project) => library.ofProject(await open.check(project)),
    // The page gets the number of sessions, not the sessions: three of them leave as `sessions:
    // 3`, beside the other findings unchanged.
    async 'styles:sources'(_event, project) {
      const { sessions, ...others } = await findStyleSources(await open.check(project), runs.sessionFolders);
      return { sessions: sessions.length, ...others };
    },
    // The refusal comes first, so that a page that is not the person's starts neither a folder
    // check nor a wish to pay.
    async 'styles:extract'(event, folder, name, replaceId) {
      assertPersons(event);
      const project = await open.check(folder);
      const wish = paidWishes(host)(project, event.sender, 'save the style of this film');
      // Taken only after the checks that can throw, directly before the `try`, so that each hold
      // on sleep has its release.
      const rest = shell.desktop.keepAwake('Saving a style');
      try {
        // The `await` matters: without it `finally` would run as soon as the promise exists, and
        // the computer could sleep during the extraction.
        return await payingOf(host).consent.with(wish, () =>
          runs.start({ project, name: String(name), replaceId, ask: modelFor(project) }),
        );
      } finally {
        rest();
      }
    },
    'styles:running': () => runs.current(),
    'styles:cancel': (_event, project) => runs.cancel(project),
    'styles:rename'(event, id, name) {
      assertPersons(event);
      return library.rename(String(id), String(name));
    },
    'styles:remove'(event, id) {
      assertPersons(event);
      return library.remove(String(id));
    },
  } satisfies Handlers<typeof stylesBridge>);
}
