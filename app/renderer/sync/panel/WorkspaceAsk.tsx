import { Button } from '@vantora/kit/controls/Button.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { useState } from 'react';
import { closeSyncPanel } from '../syncPanelStore.ts';
import type { SyncActions } from './syncActions.ts';

interface WorkspaceAskProps {
  actions: Pick<SyncActions, 'blocked' | 'switchWorkspace'>;
  workspace: string;
  /** What the going button says. */
  confirm: string;
}

/** Whether the person goes to the workspace that a project syncs to. Going takes as long as a sign-in in the browser. */
export function WorkspaceAsk({ actions, confirm, workspace }: WorkspaceAskProps) {
  const [isGoing, setGoing] = useState(false);
  async function go() {
    setGoing(true);
    await actions.switchWorkspace(workspace);
    setGoing(false);
  }
  return (
    <WorkspaceAskButtons
      busy={isGoing}
      blocked={actions.blocked}
      close={closeSyncPanel}
      go={() => void go()}
      confirm={confirm}
    />
  );
}

interface WorkspaceAskButtonsProps {
  busy: boolean;
  blocked: string | null;
  close: () => void;
  go: () => void;
  confirm: string;
}

/** Both keep the focus while the answer is carried out. */
function WorkspaceAskButtons({ blocked, busy, close, confirm, go }: WorkspaceAskButtonsProps) {
  return (
    <div data-workspace-ask-buttons className="mt-1 mb-1 flex justify-end gap-2">
      <Button aria-disabled={busy || undefined} onClick={busy ? undefined : close}>
        Not now
      </Button>
      <Button
        kind="go"
        data-share-first
        data-workspace-ask-go
        aria-disabled={busy || undefined}
        aria-busy={busy || undefined}
        blocked={blocked}
        onClick={busy ? undefined : go}
        className="relative min-w-0 shrink"
      >
        <span className={busy ? 'truncate opacity-0' : 'truncate'}>{confirm}</span>
        {busy && (
          <span className="absolute inset-0 grid place-items-center [&_svg]:size-3.5">
            <Spinner />
          </span>
        )}
      </Button>
    </div>
  );
}
