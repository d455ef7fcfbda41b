import type { CaptionLook, CaptionsApplied } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';

interface CaptionLayout {
  maxWidthPct?: unknown;
  blockCenterYPct?: unknown;
}

export interface CaptionStyle extends Pick<CaptionLook, 'id' | 'title' | 'facets' | 'options'> {
  description?: string;
  layout?: CaptionLayout;
  defaultLayout: CaptionLayout;
  /** Colours as CSS writes them. */
  baseline: { primary?: string; highlight?: string; font?: { fontFamily?: unknown } };
}

/** Comes with the transcripts: captions are made of a recording's words. */
export interface CaptionMaker {
  styles: () => Promise<CaptionStyle[]>;
  apply: (project: Folder, style: string, recording: ProjectPath) => Promise<CaptionsApplied>;
}
