/*
 * Slides the opacity in whole percent, while the film keeps it as a fraction. Each move goes to
 * the live preview and the release to the commit for animated properties, both divided by 100, so
 * 40 becomes 0.4.
 */
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useStyles } from '../useStyles.ts';
import { SlidRow } from './SlidRow.tsx';

/** Goes the animation's way where one drives it. */
export function OpacityRow({ selection, disabled }: { selection: DomEditSelection; disabled: boolean }) {
  const { edits } = useFilm();
  // Without a value the element counts as opaque, and the slider stands at 100.
  const { opacity = '1' } = useStyles(selection, 'opacity');
  return (
    <SlidRow
      label="Opacity"
      value={Math.round(Number(opacity) * 100)}
      min={0}
      max={100}
      disabled={disabled}
      write={(percent) => `${Math.round(percent)}%`}
      onPreview={(percent) => edits.onLivePreviewProps({ opacity: percent / 100 })}
      onCommit={(percent) => void edits.onCommitAnimatedProperty(selection, 'opacity', percent / 100)}
    />
  );
}
