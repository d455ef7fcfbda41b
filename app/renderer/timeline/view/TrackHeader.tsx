import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { ClipKind } from '@vantora/kit/pieces/clipLook.ts';
import { memo } from 'react';
import type { TrackRow } from '../../studio/tracks/trackRows.ts';
import { RowVolume } from './RowVolume.tsx';

const signs: Record<ClipKind, IconName> = {
  video: 'film',
  picture: 'image',
  text: 'font',
  sound: 'music',
  caption: 'captions',
  composition: 'layers',
};

export const TrackHeader = memo(function TrackHeader({ row }: { row: TrackRow }) {
  return (
    <div
      role="rowheader"
      className="sticky left-0 z-5 flex w-(--headers) flex-none items-center gap-[7px] bg-ground pr-2.5 pl-2 text-tool text-ink-2"
    >
      <Icon name={signs[row.kind]} size={14} className="flex-none text-ink-3" />
      <span className="flex-1 truncate">{row.name}</span>
      {row.sound && <RowVolume row={row} />}
    </div>
  );
});
