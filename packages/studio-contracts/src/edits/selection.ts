import type { Handle } from '../preview/handle.ts';
import type { Box, ProjectPath } from '../units.ts';
import type { PatchTarget } from './patchTarget.ts';

export interface DomEditSelection extends PatchTarget {
  handle: Handle;
  label: string;
  tagName: string;
  compositionPath?: ProjectPath;
  compositionSrc?: ProjectPath;
  boundingBox: Box;
  textContent: string | null;
  textFields: TextField[];
  /** Names without "data-". */
  dataAttributes: Record<string, string>;
  inlineStyles: Record<string, string>;
  computedStyles: Record<string, string>;
  isCompositionHost: boolean;
  /** All that its file shows lies in it: it has looks, and neither a place nor an end of its own. */
  isCompositionRoot: boolean;
  isInsideLockedComposition: boolean;
  /** Null: not asked yet. */
  existsInSource: boolean | null;
  hasAudio?: boolean;
  capabilities: EditCapabilities;
  /** A still copy with names and attributes; it is in no page and has no size. */
  element?: Element;
}

/** `canMove` is about the layout, `canApplyManualOffset` about what the file can hold; dragging needs the second. */
export interface EditCapabilities {
  canEditStyles: boolean;
  canMove: boolean;
  canApplyManualOffset: boolean;
  canResize: boolean;
  canApplyManualSize: boolean;
  canApplyManualRotation: boolean;
  canCrop: boolean;
  reasonIfDisabled?: string;
}

export interface TextField {
  key: string;
  label: string;
  value: string;
  tagName: string;
  attributes: { name: string; value: string }[];
  inlineStyles: Record<string, string>;
  computedStyles: Record<string, string>;
  source: 'self' | 'child' | 'text-node';
  sourceChildIndex?: number;
}

/** Null: nobody could tell; the drag goes on as if there were no verdict. */
export type DragVerdict = { movable: true } | { movable: false; reason: string } | { movable: null };
