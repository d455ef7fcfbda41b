import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';
import { FlatSlider } from '../rows/FlatSlider.tsx';

/** Where it lies in the picture, and how it is seen there. */
export function PlaceSection() {
  const { edits } = useFilm();
  const { selection, refused } = useChosen();
  const opacity = Math.round(Number(selection.computedStyles.opacity ?? 1) * 100);
  const setOpacity = (percent: number) => void edits.onCommitAnimatedProperty(selection, 'opacity', percent / 100);
  return (
    <FoldingSection title="Place">
      <FlatSlider
        label="Opacity"
        unit="%"
        min={0}
        max={100}
        value={opacity}
        own={opacity !== 100}
        disabled={refused !== null}
        onPreview={(percent) => edits.onLivePreviewProps({ opacity: percent / 100 })}
        onCommit={setOpacity}
        onReset={() => setOpacity(100)}
      />
    </FoldingSection>
  );
}
