/*
 * Draws the control that shows how a project stands with its copy in the cloud, and the panel that
 * opens from it. Status, combining state and failure are read from the sync store by the project's
 * path, while a separate panel store says whether the panel is open and whether it shows its
 * state, copy or stop view. The status is turned into a face for the button and into a sign, title
 * and content for the panel. The copy and stop views replace the state view inside the same panel
 * and turn back to it when they close.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ProgressCircle } from '@vantora/kit/marks/ProgressCircle.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { SharePanel, ShareSign } from '@vantora/kit/share/SharePanel.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { useEffect, useRef } from 'react';
import { PersonFace } from '../account/Face.tsx';
import { systemWords } from '../frame/platform.ts';
import { CopyForm } from './copy/CopyForm.tsx';
import { Say, SyncNote } from './panel/PanelParts.tsx';
import type { SyncActions, SyncPanel } from './panel/syncActions.ts';
import { syncPanelOf } from './panel/syncPanel.tsx';
import { syncFaceOf, type SyncFace } from './syncFace.ts';
import { closeSyncPanel, openSyncPanel, turnSyncPanel, useSyncPanel } from './syncPanelStore.ts';
import { useSync } from './syncStore.ts';
import { useSyncActions } from './useSyncActions.ts';
import { useMe } from './versionSender.ts';

/** Says where the project stands with its copy in the cloud, and opens what can be done about it. */
export function SyncButton({ headless = false, project }: { project: RecentProject; headless?: boolean }) {
  const me = useMe();
  const status = useSync(project.path, (sync) => sync.status);
  const combining = useSync(project.path, (sync) => sync.combining);
  // Without a status there is no face, so neither the button nor the panel is there until the
  // store has one for this path.
  const face = status && syncFaceOf(status, me, combining);
  return face && <OpenableFace project={project} status={status} face={face} me={me} headless={headless} />;
}

/**
 * Record makes the compiler ask for a class here when a tone is added to SyncFace. Amber names its
 * background again for hover, so it stays the same under the pointer.
 */
const tones: Record<SyncFace['tone'], string> = {
  plain: 'text-ink-2',
  ink: 'text-ink',
  amber: 'bg-waiting-soft text-waiting hover:bg-waiting-soft',
  danger: 'text-failed!',
};

interface FaceProps {
  project: RecentProject;
  status: SyncStatus;
  face: SyncFace;
  me: string | undefined;
  /** No button is drawn; the panel opens all the same when it is asked for. */
  headless: boolean;
}

/**
 * The panel store holds one open path, and the panel shows when that path is this project's.
 * Headless, there is no button to hang the panel on, so the span serves as its anchor and another
 * control has to call openSyncPanel.
 */
function OpenableFace({ face, headless, me, project, status }: FaceProps) {
  const { path } = project;
  const isOpen = useSyncPanel(({ open }) => open === path);
  const view = useSyncPanel((shown) => shown.view);
  const actions = useSyncActions(path, status);
  const failure = useSync(path, (sync) => sync.failure);
  const panel = syncPanelOf(status, actions, me);
  const place = useRef<HTMLSpanElement>(null);
  // The effect does nothing but hand back its cleanup: the panel is closed when the path changes
  // or the component goes, so it does not outlive the project it was opened for.
  useEffect(() => closeSyncPanel, [path]);
  return (
    <span ref={place} data-sync data-sync-headless={headless || undefined} className="no-drag h-control">
      <SharePanel
        open={isOpen}
        onOpenChange={(open) => (open ? openSyncPanel(path) : closeSyncPanel())}
        align={headless ? 'start' : 'end'}
        anchor={headless ? place : undefined}
        trigger={
          headless ? undefined : (
            <Button
              aria-label={face.name}
              data-sync-state={status.at}
              icon={<FaceMark face={face} />}
              className={`sync-toggle figures ${tones[face.tone]}`}
            >
              <span className="max-w-[200px] truncate">{face.label}</span>
            </Button>
          )
        }
        picture={<PanelSign sign={panel.sign} />}
        title={view === 'copy' ? 'Make a copy' : view === 'stop' ? 'Stop syncing this project?' : panel.title}
        detail={view === 'state' && panel.detail}
        tools={view === 'state' && panel.more && <MoreMenu more={panel.more} actions={actions} />}
      >
        {view === 'copy' && (
          <CopyForm project={project} status={status} me={me} onClose={() => turnSyncPanel('state')} />
        )}
        {view === 'stop' && <StopForm actions={actions} onClose={() => turnSyncPanel('state')} />}
        {view === 'state' && (
          <>
            {failure && (
              <SyncNote tone="danger" icon="warn">
                {failure}
              </SyncNote>
            )}
            {panel.content}
          </>
        )}
      </SharePanel>
    </span>
  );
}

/**
 * A percent wins over the icon, and 0 counts as one because the test is against undefined: 0 draws
 * an empty ring, 40 a fraction of 0.4. Without a percent, 'spinner' picks the moving mark and
 * other names go to Icon.
 */
export function FaceMark({ face: { icon, percent } }: { face: SyncFace }) {
  if (percent !== undefined) return <ProgressCircle plain size={15} thickness={2} fraction={percent / 100} />;
  return icon === 'spinner' ? <Spinner /> : <Icon name={icon} size={15} />;
}

function PanelSign({ sign }: Pick<SyncPanel, 'sign'>) {
  if ('person' in sign) return <PersonFace name={sign.person} />;
  return (
    <ShareSign tone={sign.tone}>
      {sign.icon === 'spinner' ? <Spinner /> : <Icon name={sign.icon} size={18} />}
    </ShareSign>
  );
}

interface MoreMenuProps {
  more: NonNullable<SyncPanel['more']>;
  actions: SyncActions;
}

/**
 * With 'all' the menu offers a new check, a copy and the stop; another value leaves the stop
 * alone. The stop item does not stop anything yet: it turns the panel to its stop view, which asks
 * first.
 */
function MoreMenu({ actions, more }: MoreMenuProps) {
  return (
    <DropdownMenu
      align="end"
      trigger={
        <IconButton label="More sync actions" size="tool" hint={false}>
          <Icon name="more" />
        </IconButton>
      }
    >
      {more === 'all' && (
        <MenuItem icon={<Icon name="rerun" />} blocked={actions.blocked} onClick={actions.check}>
          Check again
        </MenuItem>
      )}
      {more === 'all' && (
        <MenuItem icon={<Icon name="copy" />} onClick={actions.copy}>
          Make a copy…
        </MenuItem>
      )}
      <MenuItem icon={<Icon name="cloudOff" />} onClick={() => turnSyncPanel('stop')}>
        Stop syncing…
      </MenuItem>
    </DropdownMenu>
  );
}

function StopForm({ actions, onClose }: { actions: SyncActions; onClose: () => void }) {
  return (
    <>
      <Say>
        It keeps its files on this {systemWords.computer}, and its copy stays in Zentrik. What you change from now on is
        only here.
      </Say>
      <div className="mb-1 flex justify-end gap-2">
        <Button autoFocus onClick={onClose}>
          Cancel
        </Button>
        <Button
          kind="solid"
          onClick={() => {
            // The stop is begun first, then the panel turns back to its state view in the same
            // click, without waiting here for a result.
            actions.stop();
            onClose();
          }}
        >
          Stop syncing
        </Button>
      </div>
    </>
  );
}
