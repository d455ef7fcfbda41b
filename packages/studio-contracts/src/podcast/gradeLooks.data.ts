import type { GradeControls } from './grade.ts';

export interface GradeLook {
  label: string;
  /** What the person reads below the choice. */
  note: string;
  grade: GradeControls;
  /** As a filter of a page, for a small picture of the look where there is no footage yet. */
  filter: string;
}

/** Looks for a talk. Each goes over cameras that match each other already, so it can be quiet. */
export const gradeLooks = {
  matched: {
    label: 'Matched',
    note: 'The cameras look alike, and skin like skin.',
    grade: {},
    filter: 'none',
  },
  warm: {
    label: 'Warm',
    note: 'Evening light, for talks that are close.',
    grade: { temperature: 0.28, tint: 0.04, highlights: -0.06, contrast: 0.05, vibrance: 0.1 },
    filter: 'sepia(0.18) saturate(1.12)',
  },
  crisp: {
    label: 'Crisp',
    note: 'Clear and a little cool, for studios and slides.',
    grade: { temperature: -0.12, contrast: 0.14, whites: 0.1, blacks: 0.08, vibrance: 0.12 },
    filter: 'contrast(1.12) saturate(1.08) hue-rotate(-4deg)',
  },
  film: {
    label: 'Film',
    note: 'Soft blacks and gentle colours.',
    grade: { blacks: -0.18, highlights: -0.12, contrast: 0.08, saturation: -0.12, temperature: 0.08 },
    filter: 'contrast(0.96) saturate(0.86) sepia(0.08)',
  },
  dusk: {
    label: 'Dusk',
    note: 'Darker around the people, with cool shadows.',
    grade: { exposure: -0.16, shadows: -0.1, temperature: -0.16, contrast: 0.12, vibrance: 0.08 },
    filter: 'brightness(0.88) contrast(1.08) hue-rotate(-6deg)',
  },
  mono: {
    label: 'Black and white',
    note: 'Only light and faces.',
    grade: { saturation: -1, contrast: 0.16, blacks: 0.06 },
    filter: 'grayscale(1) contrast(1.12)',
  },
} satisfies Record<string, GradeLook>;

export type GradeLookId = keyof typeof gradeLooks;

export const gradeLookOf = (id: string): GradeLook | undefined =>
  Object.hasOwn(gradeLooks, id) ? gradeLooks[id as GradeLookId] : undefined;
