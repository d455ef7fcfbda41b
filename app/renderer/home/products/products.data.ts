import IconDice5 from '@tabler/icons-react/icons/IconDice5';
import IconRocket from '@tabler/icons-react/icons/IconRocket';
import IconScissors from '@tabler/icons-react/icons/IconScissors';
import IconSlashes from '@tabler/icons-react/icons/IconSlashes';
import IconUserScreen from '@tabler/icons-react/icons/IconUserScreen';
import type { BannerPrefill } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import type { ComponentType } from 'react';

export interface Product {
  /** Also its name in counts. */
  id: 'ugc' | 'motion' | 'shortcuts' | 'footage' | 'side_quest';
  label: string;
  /** What comes of it. */
  line: string;
  Icon: ComponentType<{ size: number; stroke: number }>;
  /** It writes a request, opens a list to choose from, or leads to another way to begin. */
  begins: { request: BannerPrefill } | { list: 'motions' | 'skills' } | { way: string };
}

/** Kinds of films that many people make, in the order in which they are offered. */
export const products: Product[] = [
  {
    id: 'ugc',
    label: 'On camera',
    line: 'Somebody tells the camera why they like it',
    Icon: IconUserScreen,
    begins: {
      request: {
        ability: 'length',
        duration: 20,
        photo: true,
        text: 'looks into the camera and tells, as to a friend, what is good about',
      },
    },
  },
  {
    id: 'motion',
    label: 'Launch',
    line: 'Words and pictures that move, for something new',
    Icon: IconRocket,
    begins: { list: 'motions' },
  },
  {
    id: 'shortcuts',
    label: 'Shortcuts',
    line: 'Ways of working that you call by name',
    Icon: IconSlashes,
    begins: { list: 'skills' },
  },
  {
    id: 'footage',
    label: 'Footage',
    line: 'What you have filmed, without its pauses',
    Icon: IconScissors,
    begins: { way: 'script' },
  },
  {
    id: 'side_quest',
    label: 'For fun',
    line: 'A small film that nobody has asked for',
    Icon: IconDice5,
    begins: { request: { ability: 'length', duration: 8, text: 'Eight seconds that nobody expects, about' } },
  },
];
