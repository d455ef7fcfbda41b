/*
 * Turns the reason a project isn't syncing into a panel, with a button where the person can do
 * something about it. offPanel chooses by off.reason and builds most panels in place; lost access
 * goes to one of two helpers, depending on whether a person had shared the project. Where changes
 * may be stuck on this computer, Unsent counts them before the person decides. Nothing is kept
 * here: presses go out through the given actions.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ChangeSummary, SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { flagOn } from '../../frame/flags.ts';
import { systemWords } from '../../frame/platform.ts';
import { changeCount } from '../syncWords.ts';
import { possessive } from '../versionSender.ts';
import { CheckAgain, Say, StepButton } from './PanelParts.tsx';
import { RoomToSync } from './RoomToSync.tsx';
import type { SyncActions, SyncPanel } from './syncActions.ts';
import { TooBig } from './trouble.tsx';
import { WorkspaceAsk } from './WorkspaceAsk.tsx';

/**
 * Worked out once, when the module loads. It is put into the middle of sentences, so it starts
 * with a small letter.
 */
const here = `this ${systemWords.computer}`;

/** Why a project does not sync, and what can be done about it. */
export function offPanel(off: Extract<SyncStatus, { at: 'off' }>, actions: SyncActions): SyncPanel {
  switch (off.reason) {
    case 'signed-out':
      return {
        title: 'Sync this project',
        sign: { icon: 'cloud' },
        content: (
          <>
            <Say>Sign in, and you can open it on your other computers and edit it with your team.</Say>
            <StepButton actions={actions} onClick={actions.signIn}>
              Sign in
            </StepButton>
          </>
        ),
      };
    // The button calls stop, not startAndSend: it cuts the tie to the copy that is gone and leaves
    // the files. `more` stays unset, since that menu is for projects with a copy in the cloud.
    case 'removed':
      return {
        title: 'Not in the cloud any more',
        sign: { icon: 'cloudOff' },
        content: (
          <>
            <Say>
              Someone removed this project’s synced copy from the cloud, with its versions. Your work is safe on {here}.
            </Say>
            <StepButton actions={actions} icon={<Icon name="cloudUp" size={15} />} onClick={actions.stop}>
              Sync as a new project
            </StepButton>
            <p className="mt-1.5 mb-1 text-tool text-ink-3">
              It starts a new synced copy, with its own versions. Nothing on {here} changes.
            </p>
          </>
        ),
      };
    case 'no-access':
      // Compared with undefined, not tested for being empty, so a share with an empty name still
      // counts as a share. Only without the field does the project count as lost with its
      // workspace.
      return off.sharedBy === undefined ? lostWorkspace(off, actions) : lostShare(off.sharedBy, off.changes);
    case 'other-workspace': {
      const { changes, signedIn, workspace } = off;
      // The flag picks the verb, and the verb then does two jobs: it stands in the text and on the
      // button, and it decides whether the line about signing out first appears. Whoever rewords
      // “Sign in to” must change the comparison below too, or that line disappears.
      const verb = flagOn('vantora-desktop-workspace-folders') ? 'Switch to' : 'Sign in to';
      return {
        title: `Synced to ${workspace.name}`,
        sign: { icon: 'cloud' },
        more: 'local',
        content: (
          <>
            <Say>
              You’re signed in to {signedIn.name}. {verb} {workspace.name} to send or get changes.
            </Say>
            <Unsent changes={changes} />
            {verb === 'Sign in to' && (
              <Say quiet>You’ll sign out first, then Zentrik asks which workspace to sign in to.</Say>
            )}
            <WorkspaceAsk actions={actions} workspace={workspace.id} confirm={`${verb} ${workspace.name}`} />
          </>
        ),
      };
    }
    // The way on is the same as for another workspace, but the verb is fixed and no unsent changes
    // are counted.
    case 'made-elsewhere': {
      const { id, name } = off.workspace;
      return {
        title: `This project syncs to ${name}`,
        sign: { icon: 'cloud' },
        content: (
          <>
            <Say>
              It was made in {name}. Switch to {name} to sync it.
            </Say>
            <WorkspaceAsk actions={actions} workspace={id} confirm={`Switch to ${name}`} />
          </>
        ),
      };
    }
    case 'too-big':
      return {
        title: 'Too big to sync',
        sign: { icon: 'warn', tone: 'failed' },
        content: <TooBig actions={actions} tooBig={off.tooBig} />,
      };
    // RoomToSync gets no onFreed here: it unblocks its own button when a removal has made room, so
    // this panel needn't be told.
    case 'limit-reached':
      return {
        title: 'Your workspace is full',
        sign: { icon: 'cloud', tone: 'waiting' },
        content: <RoomToSync actions={actions} />,
      };
    case 'byok':
      return {
        title: 'Sync is off',
        sign: { icon: 'lock' },
        content: (
          <Say>
            This account works with its own Zentrik API key, and Zentrik doesn’t sync for those. Your work is safe on{' '}
            {here}.
          </Say>
        ),
      };
    // The role can change while the panel is open, so the way on is to check again; no button here
    // tries to send.
    case 'no-write-role':
      return {
        title: 'You can’t change this workspace',
        sign: { icon: 'lock' },
        more: 'local',
        content: (
          <>
            <Say>
              Your role lets you open its projects, not send changes to them. Ask a workspace admin for the right to
              edit, then check again.
            </Say>
            <CheckAgain actions={actions} />
          </>
        ),
      };
  }
}

/**
 * A null workspace means its name isn't known, and the sentence then speaks of “this project’s
 * workspace”. The copy is the way on that needs no one else, so it gets the button, while asking
 * an admin is only mentioned.
 */
function lostWorkspace(
  { changes, workspace }: { workspace: string | null; changes: ChangeSummary | null },
  actions: SyncActions,
): SyncPanel {
  return {
    title: 'You no longer have access',
    sign: { icon: 'lock' },
    more: 'local',
    content: (
      <>
        <Say>You no longer have access to {workspace ?? 'this project’s workspace'}, so it can’t sync.</Say>
        <Unsent changes={changes} />
        <StepButton actions={actions} icon={<Icon name="copy" size={15} />} onClick={actions.copy}>
          Make a copy here
        </StepButton>
        <p className="mt-1.5 mb-1 text-tool text-ink-3">
          A copy is a new project you can sync to the workspace you’re signed in to. Or ask a workspace admin to add you
          back.
        </p>
      </>
    ),
  };
}

/**
 * Has no button, because the access can only come back from the sharer's side. `sharer` is put
 * into the text as it comes, once in the possessive and once plain.
 */
function lostShare(sharer: string, changes: ChangeSummary | null): SyncPanel {
  return {
    title: 'No longer shared with you',
    sign: { icon: 'lock' },
    more: 'local',
    content: (
      <>
        <Say>
          {possessive(sharer)} project isn’t shared with you for editing any more, so it can’t sync. The link may be
          off, or your access changed.
        </Say>
        <Unsent changes={changes} />
        <Say quiet>Ask {sharer} to share it with you again.</Say>
      </>
    ),
  };
}

/**
 * Shared by the panels for another workspace, a lost workspace and a lost share, in which the
 * changes can't be sent as things stand.
 */
function Unsent({ changes }: { changes: ChangeSummary | null }) {
  // Null and a count of 0 both draw nothing, so callers can pass on what they have without testing
  // it.
  if (!changes?.count) return null;
  return (
    <Say>
      {changeCount(changes)} of yours {changes.count === 1 ? 'is' : 'are'} only on {here}.
    </Say>
  );
}
