import type { CloudOpening } from '@vantora/studio-contracts/sync/cloudProjects.ts';
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { rm } from 'node:fs/promises';
import { accessAs, createCompositionApi } from '../api/compositionApi.ts';
import { bindingId, createSyncBindingStore } from '../bindings/bindingStore.ts';
import { createEditorMemory } from '../attempts/editorMemory.ts';
import { type LanePlace, bindingLanes } from '../bindings/lanes.ts';
import { createHashMemo } from '../capture/hashMemo.ts';
import { journalOf } from '../installs/installSnapshotFiles.ts';
import type { BindingKey, SyncBinding } from '../records.ts';
import { createServiceReads } from './serviceReads.ts';
import type { SyncHost } from './syncHost.ts';

/** One for each project at most. */
export interface RunningOperation {
  controller: AbortController;
  /** Once it has ended and told all it had to. */
  done: Promise<void>;
  /** Of the comparison that began it. */
  session: string | null;
  /** Only finishes what a crash has interrupted. */
  recovering: boolean;
}

/** What the operations of sync share while the app runs. */
export function createEngineCore(host: SyncHost) {
  const store = createSyncBindingStore(host.folder);
  const lanes = bindingLanes();
  const editors = createEditorMemory();

  return {
    host,
    editors,
    store,
    lanes,
    memo: createHashMemo(host.folder),
    reads: createServiceReads(host),
    running: new Map<Folder, RunningOperation>(),
    /** What the operation on a binding has told last. */
    activity: new Map<string, SyncStatus>(),
    /** Folders that are being filled from the cloud. */
    opening: new Map<Folder, CloudOpening>(),
    /** Folders that are on their way to another place. */
    moving: new Set<Folder>(),

    /** The key of a project for who is signed in. */
    async keyOf(projectPath: Folder): Promise<BindingKey | undefined> {
      const access = await host.access();
      if (access?.owner) return { backend: access.zentrikApi, account: access.owner, projectPath };
      editors.forget();
      return undefined;
    },
    async isStill({ account, backend }: BindingKey): Promise<boolean> {
      const access = await host.access();
      return access?.owner === account && access.zentrikApi === backend;
    },
    apiFor: (key: BindingKey, { sharedFrom }: Pick<SyncBinding, 'sharedFrom'>, signal?: AbortSignal) =>
      createCompositionApi({
        access: accessAs(host.access, key),
        ...(signal && { signal }),
        ...(sharedFrom && { reviewProject: sharedFrom.reviewProjectId }),
      }),

    generation: (key: BindingKey) => lanes.generation(bindingId(key)),
    read: (key: BindingKey) =>
      lanes.read(bindingId(key), async () => {
        const binding = await store.read(key);
        editors.noteBinding(key, binding);
        return binding;
      }),
    /** False when the binding has moved on since it was read. */
    writeIf: (binding: SyncBinding, at: LanePlace) => lanes.writeIf(bindingId(binding), at, () => store.write(binding)),
    /** For a folder that did not sync: what an earlier binding has left half done there is not this one's. */
    async bindAnew(binding: SyncBinding): Promise<void> {
      await rm(journalOf({ key: binding, syncFolder: host.folder }), { force: true });
      await store.write(binding);
    },
    /** Nothing that was begun with the binding is written any more. */
    unbind: (key: BindingKey) => lanes.end(bindingId(key), () => store.remove(key)),
  };
}

export type EngineCore = ReturnType<typeof createEngineCore>;
