/*
 * Describes a comment thread: an anchor for what it is about, its text and status, and the
 * follow-ups in the same record.
 */
import type { PatchTarget } from '../edits/patchTarget.ts';
import type { Points } from '../stage/stageMark.ts';
import type { Epoch, ProjectPath, Seconds, Span } from '../units.ts';
import type { WordStretch } from '../words/wordStretch.ts';

/**
 * Narrow by `kind` before reading a time: "frame" has none, and "region" has only an optional
 * `at`.
 */
export type CommentAnchor =
  | { kind: 'moment'; time: Seconds }
  | (Span & { kind: 'range' })
  | { kind: 'track'; time: Seconds; track: number }
  | (PatchTarget & {
      kind: 'element';
      label?: string;
      time: Seconds;
      point?: [x: number, y: number];
      stroke?: Points;
    })
  | (WordStretch & Span & { kind: 'words' })
  | { kind: 'frame'; doc: ProjectPath; number?: number; title?: string; what?: string }
  | { kind: 'region'; points: Points; at?: Seconds; elements?: string[] };

/** A finished agent run sets "addressed" or "declined"; only a person sets "resolved". */
export type CommentStatus = 'open' | 'in_progress' | 'resolved' | 'addressed' | 'declined';

export interface CommentThread {
  id: string;
  anchor: CommentAnchor;
  body: string;
  status: CommentStatus;
  statusAt: Epoch;
  statusActor: 'person' | 'agent';
  createdAt: Epoch;
  number?: number;
  images?: ProjectPath[];
  elementText?: string | null;
  tools?: string[];
  /**
   * Here and in the other `true` fields, absence means no: the type does not admit false.
   */
  external?: true;
  received?: true;
  statusReceived?: true;
  reply?: string;
  /**
   * Required, so a thread without follow-ups carries an empty list.
   */
  followUps: { at: Epoch; body: string; images?: ProjectPath[]; received?: true }[];
}
