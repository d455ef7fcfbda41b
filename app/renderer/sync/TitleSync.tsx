/*
 * Places the sync control in the header or, when that is headless, beside the film's name. In the
 * second place a headless SyncButton supplies the panel, and a small sign opens it through the
 * shared panel store. A project that is not synced gets a panel of its own here instead, which can
 * start and send; its other actions hand over to the shared panel.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { SharePanel, ShareSign } from '@vantora/kit/share/SharePanel.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState } from 'react';
import { failureSentence } from '../frame/reports.ts';
import { SyncNote } from './panel/PanelParts.tsx';
import { StartSync } from './panel/StartSync.tsx';
import type { SyncActions } from './panel/syncActions.ts';
import { FaceMark, SyncButton } from './SyncButton.tsx';
import { syncFaceOf } from './syncFace.ts';
import { syncNow } from './syncNow.ts';
import { openSyncPanel } from './syncPanelStore.ts';
import { useSync } from './syncStore.ts';
import { useMe } from './versionSender.ts';

interface HeaderPartProps {
  project: RecentProject;
  headless: boolean;
}

export const HeaderSync = ({ headless, project }: HeaderPartProps) => !headless && <SyncButton project={project} />;

/** Where the header has no room for the badge: its sign beside the film's name, with all that the badge opens. */
export const TitleSync = ({ headless, project }: HeaderPartProps) =>
  headless && (
    <span className="flex">
      <SyncButton headless project={project} />
      <SyncSign project={project} />
    </span>
  );

function SyncSign({ project: { path } }: { project: RecentProject }) {
  const me = useMe();
  const status = useSync(path, (sync) => sync.status);
  const combining = useSync(path, (sync) => sync.combining);
  const [isOpen, setOpen] = useState(false);
  const face = status && syncFaceOf(status, me, combining);
  if (!face) return null;
  // An open start panel is kept even after the status leaves 'not-synced'. Without the isOpen
  // test, a start under way could swap the panel for the plain sign, and a later failure would
  // have nowhere to show.
  if (status.at !== 'not-synced' && !isOpen) {
    return (
      <IconButton label={face.name} size="tool" onClick={() => openSyncPanel(path)}>
        <FaceMark face={face} />
      </IconButton>
    );
  }
  return (
    <SharePanel
      align="start"
      open={isOpen}
      onOpenChange={setOpen}
      trigger={
        <IconButton label="Sync this project" size="tool">
          <Icon name="cloudUp" size={15} />
        </IconButton>
      }
      picture={
        <ShareSign>
          <Icon name="cloudUp" size={18} />
        </ShareSign>
      }
      title="Sync this project"
    >
      <TitleSyncStart projectPath={path} onClose={() => setOpen(false)} />
    </SharePanel>
  );
}

/** Begins to sync the project. Whatever else the panel leads to is done where the project's sync is told. */
function TitleSyncStart({ onClose, projectPath }: { projectPath: Folder; onClose: () => void }) {
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);
  const isHere = useRef(true);
  useEffect(() => {
    // Setting it again matters in React's strict mode, which in development runs the cleanup once
    // and then the effect anew; the ref would otherwise stay false and failures would be dropped.
    isHere.current = true;
    return () => void (isHere.current = false);
  }, []);

  // Clears the last failure, blocks the actions while syncNow runs, and closes the panel on
  // success. A failure is caught and told in the panel if that still stands, so the caller can
  // drop the promise.
  async function startAndSend() {
    setFailure(null);
    setBusy(true);
    try {
      await syncNow(projectPath, { reportsConflict: false });
      onClose();
    } catch (error) {
      if (isHere.current) setFailure(failureSentence(error));
    } finally {
      setBusy(false);
    }
  }
  // This panel closes before the shared one opens, so the two do not stand over each other.
  const elsewhere = () => {
    onClose();
    openSyncPanel(projectPath);
  };
  const actions: SyncActions = {
    project: projectPath,
    blocked: isBusy ? 'Sync is at work. Wait until it is done.' : null,
    startAndSend: () => void startAndSend(),
    ...{ send: elsewhere, get: elsewhere, check: elsewhere, cancel: elsewhere, stop: elsewhere },
    ...{ signIn: elsewhere, copy: elsewhere, switchWorkspace: async () => elsewhere() },
  };
  return (
    <>
      {failure && (
        <SyncNote tone="danger" icon="warn">
          {failure}
        </SyncNote>
      )}
      <StartSync actions={actions} />
    </>
  );
}
