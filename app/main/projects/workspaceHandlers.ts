/*
 * Answers the pages' calls about workspaces. Lists and offers come straight from the project
 * service, while a change of workspace goes through one switch that is made along with the
 * handlers. That switch tells its states through 'account:switch', and the same object answers
 * what is current and takes the dismissal.
 */
import { createWorkspaceSwitch } from '@vantora/projects/workspaces/workspaceSwitch.ts';
import type { accountBridge } from '@vantora/studio-contracts/bridge/areas/account.ts';
import type { projectsBridge } from '@vantora/studio-contracts/bridge/areas/projects.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Emit } from '../host.ts';
import type { ProjectService } from './projectService.ts';

type WorkspaceHandlers = Pick<
  Handlers<typeof projectsBridge & typeof accountBridge>,
  | 'projects:otherWorkspaces'
  | 'projects:teamMoveOffer'
  | 'projects:moveToTeam'
  | 'account:workspaces'
  | 'account:switchWorkspace'
  | 'account:switching'
  | 'account:dismissSwitch'
>;

/** Without an account there are no workspaces, and each of these says so. */
export function buildWorkspaceHandlers({ account, open, workspaces }: ProjectService, emit: Emit): WorkspaceHandlers {
  const change = createWorkspaceSwitch((state) => emit('account:switch', state));
  // Notes the cause, then gives the page a fixed sentence with the cause attached. A project that
  // `open.check` rejects fails before this catch is attached, so it keeps its own error.
  const refuseWith = (sentence: string) => (cause: unknown) => {
    noteError(cause, 'workspaces');
    throw new Refusal(sentence, { cause });
  };

  return {
    'projects:otherWorkspaces': () => workspaces.otherWorkspaces(),
    'projects:teamMoveOffer': async (_event, project) => workspaces.teamMoveOffer(await open.check(project)),
    'projects:moveToTeam': async (_event, project, id) =>
      workspaces
        .moveToTeam(await open.check(project), id)
        .catch(refuseWith("Couldn't move this project to the team's folder. It stays where it is.")),

    'account:workspaces': (_event, fresh) => workspaces.list(fresh === true),
    'account:switchWorkspace'(_event, id) {
      // Read at each call, as the account can change while the handlers live. The refusal below is
      // thrown outside the caught chain, so it is not noted as an error.
      const signedIn = account();
      if (!signedIn) throw new Refusal('Sign in to change the workspace.');
      return change.ask(signedIn, String(id)).catch(refuseWith("Couldn't open that workspace. Try again."));
    },
    'account:switching': () => change.current(),
    'account:dismissSwitch': () => change.dismiss(),
  };
}
