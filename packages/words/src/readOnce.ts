import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { versionOfFile } from '@vantora/system/files/contentVersion.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';

/** What asking for one recording's words needs of the queue that makes them. */
export interface TranscriptQueue {
  isReadable: (project: Folder, recording: ProjectPath) => Promise<boolean>;
  /** A job that was refused is forgotten by this, so that the person's wish gets a new try. */
  hasLiveJob: (key: string) => boolean;
  /** With the project's choice of language and service, and whoever pays. */
  enqueue: (key: string, project: Folder, recording: ProjectPath) => Promise<void>;
  /** Somebody waits for it. */
  noteAsked: (key: string) => void;
}

type Asked = { kind: 'queued' } | { kind: 'unavailable'; reason: string };

/** Asks for the words of a recording. One content is transcribed once, under whatever names it lies in the project. */
export function createReadOnce(queue: TranscriptQueue) {
  const entering = new Map<string, Promise<void>>();

  return async (project: Folder, recording: ProjectPath): Promise<Asked> => {
    const file = await insideProject(project, recording);
    const kind = kindOf(recording);
    if (kind !== 'audio' && kind !== 'video')
      return { kind: 'unavailable', reason: "This file isn't a video or audio file." };
    if (await queue.isReadable(project, recording)) return { kind: 'queued' };
    const key = `${project}\n${await versionOfFile(file)}`;
    if (!entering.has(key) && !queue.hasLiveJob(key)) {
      entering.set(
        key,
        queue.enqueue(key, project, recording).finally(() => entering.delete(key)),
      );
    }
    await entering.get(key);
    queue.noteAsked(key);
    return { kind: 'queued' };
  };
}
