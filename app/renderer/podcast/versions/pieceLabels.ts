/*
 * Names the pieces of a version and describes those that making an episode produces. The
 * descriptions are built from the chosen settings and from the counts in the cut summary, so the
 * summary has to exist first.
 */
import { countOf } from '../../chat/model/fileEditWords.ts';
import { cutStyleOf } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import type { CutPlanSummary, EpisodeSettings } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import { fillerSettings, silenceSettingOf } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import type { MadePiece, VersionPiece } from '@vantora/studio-contracts/podcast/versions.ts';

/**
 * Typed over each `VersionPiece`, so a new kind of piece does not compile until it has a name
 * here.
 */
export const pieceNames: Record<VersionPiece, string> = {
  cap: 'Captions',
  fill: 'Pauses and ums',
  cut: 'Cameras',
  sound: 'Sound',
  grade: 'Colour',
  names: 'Names',
  gfx: 'Graphics',
  clips: 'Clips',
  notes: 'Notes',
};

/** The pieces that making an episode makes, each with its few words on the map of versions. */
export function episodePieces(settings: EpisodeSettings, summary: Pick<CutPlanSummary, 'ums' | 'pauses'>): MadePiece[] {
  const { fillers, noise, silence, style } = settings;
  const out = `${countOf(summary.ums, 'um')} and ${countOf(summary.pauses, 'pause')} out`;
  // Silence settings that match no known preset read "Custom". Fillers are looked up directly and
  // need an entry in the table.
  const fill = `${silenceSettingOf(silence)?.label ?? 'Custom'}, ums: ${fillerSettings[fillers].label.toLowerCase()}`;
  // Two pieces are always made; the one for sound joins as the third only when `noise` is 'clean'.
  return [
    { piece: 'fill', settings: { silence, fillers }, label: `${fill}, ${out}` },
    { piece: 'cut', settings: { style }, label: cutStyleOf(style)?.label ?? 'Cuts' },
    ...(noise === 'clean' ? [{ piece: 'sound' as const, settings: {}, label: 'Room noise down' }] : []),
  ];
}
