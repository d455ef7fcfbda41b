import type { ComponentType } from 'react';
import type { InspectorSection } from '../studio/layers/inspectorSections.ts';
import { ColourSection } from './colour/ColourSection.tsx';
import { FillSection } from './fill/FillSection.tsx';
import { FilmRows } from './film/FilmRows.tsx';
import { MotionSection } from './motion/MotionSection.tsx';
import { BackgroundRow } from './picture/BackgroundRow.tsx';
import { PictureRow } from './picture/PictureRow.tsx';
import { PlaceSection } from './place/PlaceSection.tsx';
import { SeveralRows } from './several/SeveralRows.tsx';
import { EffectsSection } from './sound/EffectsSection.tsx';
import { GroupRows } from './sound/GroupRows.tsx';
import { RoomSection } from './sound/RoomSection.tsx';
import { SoundSection } from './sound/SoundSection.tsx';
import { StyleSection } from './style/StyleSection.tsx';
import { TextSection } from './text/TextSection.tsx';
import { WordsRow } from './text/WordsRow.tsx';
import { ShownRow } from './time/ShownRow.tsx';

/**
 * What the inspector shows, from top to bottom: one line for each. Which of them a thing has is told by
 * `inspectorSectionsFor`; each asks `useChosen` what it is about.
 */
export const sections: readonly [InspectorSection, ComponentType][] = [
  ['text', WordsRow],
  ['media', PictureRow],
  ['media', BackgroundRow],
  ['timing', ShownRow],
  ['text', TextSection],
  ['style', FillSection],
  ['colorGrading', ColourSection],
  ['media', SoundSection],
  ['audioFx', RoomSection],
  ['audioFx', EffectsSection],
  ['layout', PlaceSection],
  ['layout', MotionSection],
  ['style', StyleSection],
];

/** In their place while nothing is chosen, several things are, or all sounds of a group. */
export const otherwise = { nothing: FilmRows, several: SeveralRows, soundGroup: GroupRows };
