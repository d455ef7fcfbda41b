import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useColumnButton } from '../studio/layout/sideColumn.ts';
import { useSlideshow } from './useSlides.ts';

/** Only a film that is presented by slides has them. */
export function SlidesButton() {
  const { slideshow } = useSlideshow();
  const { blocked, isOpen, toggle } = useColumnButton('slides');
  if (!isOpen && (!slideshow || ('manifest' in slideshow && !slideshow.manifest))) return null;
  return (
    <Button
      kind="plain"
      data-folds="slides"
      aria-expanded={isOpen}
      aria-pressed={isOpen}
      icon={<Icon name="slides" size={15} />}
      blocked={blocked}
      onClick={toggle}
    >
      Slides
    </Button>
  );
}
