/** What the service tells a reviewer's page. */
export interface PageState {
  title: string;
  owner: string;
  /** Null: nobody who is known here. */
  you: { name: string | null; isSignedIn: boolean; role: string };
  canComment: boolean;
  /** Oldest first. */
  versions: PageVersion[];
  notes: PageNote[];
}

export interface PageVersion {
  id: string;
  number: number;
  at: string;
  /** Null while it is being looked at. */
  film: string | null;
  poster: string | null;
  width: number;
  height: number;
  seconds: number;
}

export type PageAnchor =
  | { kind: 'moment'; time: number }
  | { kind: 'range'; start: number; end: number }
  | { kind: 'region'; points: [number, number][]; at?: number };

export interface PageNote {
  id: string;
  parentId: string | null;
  author: string;
  isOwner: boolean;
  isYours: boolean;
  body: string;
  anchor: PageAnchor | null;
  versionId: string | null;
  createdAt: string;
  isResolved: boolean;
}

export interface NewNote {
  operationId: string;
  name: string | null;
  parentId: string | null;
  versionId: string | null;
  body: string;
  anchor: PageAnchor | null;
}

/** Why the page does not open. */
export interface ClosedDoor {
  reason: 'link_off' | 'taken_down' | 'paused' | 'members_only' | 'invited_only' | 'not_found';
  owner?: string;
}
