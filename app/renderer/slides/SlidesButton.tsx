import { ColumnButton } from '../studio/layout/ColumnButton.tsx';
import { useShownColumn } from '../studio/layout/sideColumn.ts';
import { useSlideshow } from './useSlides.ts';

/** Only a film that is presented by slides has them. */
export function SlidesButton() {
  const { slideshow } = useSlideshow();
  const isOpen = useShownColumn() === 'slides';
  if (!isOpen && (!slideshow || ('manifest' in slideshow && !slideshow.manifest))) return null;
  return (
    <ColumnButton column="slides" icon="slides">
      Slides
    </ColumnButton>
  );
}
