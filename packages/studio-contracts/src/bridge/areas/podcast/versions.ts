import type { PodcastAnswer } from '../../../podcast/podcastStatus.ts';
import type { MadePiece, PieceChange, PodcastVersions } from '../../../podcast/versions.ts';
import type { Folder } from '../../../units.ts';
import { call, event } from '../../entry.ts';

/** `path`: the project to open now; null: stay. */
type Moved = { path: Folder | null };

/** Several edits of one recording, each a project of its own. */
export const podcastVersionsBridge = {
  'podcast:versions': call<(project: Folder) => PodcastVersions | null>({ tab: true }),
  'podcast:versionsChanged': event<{ projectPath: Folder; view: PodcastVersions }>({ tab: true }),
  /** `seed`: the pieces that the page knows, for a project without versions. */
  'podcast:newVersion': call<
    (
      project: Folder,
      seed: Record<string, unknown>[],
      options?: { name?: string; prepare?: string; background?: boolean },
    ) => PodcastAnswer<{ path: Folder; id: string; name: string }>
  >({ tab: true }),
  'podcast:switchVersion': call<(project: Folder, versionId: string) => PodcastAnswer<Moved>>({ tab: true }),
  'podcast:renameVersion': call<(project: Folder, versionId: string, name: string) => PodcastAnswer>({ tab: true }),
  'podcast:removeVersion': call<(project: Folder, versionId: string) => PodcastAnswer<Moved>>({ tab: true }),
  'podcast:changePiece': call<(project: Folder, change: PieceChange) => PodcastAnswer<Moved>>({ tab: true }),
  'podcast:recordPiece': call<(project: Folder, what: MadePiece & { entryId: string }) => PodcastAnswer>({ tab: true }),
  /** One step of the history has made all of them, as an episode does. */
  'podcast:recordEpisodePieces': call<(project: Folder, pieces: MadePiece[], entryId: string) => PodcastAnswer>({
    tab: true,
  }),
  /** A piece that was still to be made again in this version is made. */
  'podcast:carried': call<(project: Folder, nodeId: string) => PodcastAnswer>({ tab: true }),
  /** Takes a piece out that did not come about. */
  'podcast:unfilePiece': call<(project: Folder, nodeId: string) => PodcastAnswer>({ tab: true }),
};
