/*
 * Holds the texts, icon names and colour classes of the key slides as plain read-only data, with
 * no logic of its own. A slide is changed by editing its entry.
 */
import type { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ComponentProps } from 'react';

interface KeySlide {
  id: string;
  title: string;
  line: string;
  /**
   * Taken from the props of Icon, so a name that Icon does not accept fails the type check instead
   * of showing up at run time.
   */
  icon: ComponentProps<typeof Icon>['name'];
  /** Ground and sign, as clips of that kind have them. */
  look: string;
}

/** What the person's own key turns on. */
export const keySlides: readonly KeySlide[] = [
  {
    id: 'clips',
    title: 'Clips from words',
    line: 'Say what a shot shows, and it lies in your film.',
    icon: 'film',
    look: 'bg-clip-video text-clip-video-edge',
  },
  {
    id: 'presenters',
    title: 'Presenters',
    line: 'Somebody who says your text into the camera.',
    icon: 'person',
    look: 'bg-clip-picture text-clip-picture-edge',
  },
  {
    id: 'voices',
    title: 'Voices',
    line: 'Yours, or one of Zentrik’s, for every line of a film.',
    icon: 'microphone',
    look: 'bg-clip-sound text-clip-sound-edge',
  },
  {
    id: 'music',
    title: 'Music and sounds',
    line: 'As long as the film, in the mood you name.',
    icon: 'music',
    look: 'bg-chosen text-ink-2',
  },
];
