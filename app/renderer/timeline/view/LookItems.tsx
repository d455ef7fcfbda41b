/*
 * Offers looks for a clip and voices for a clip or an audio group, in menus that show a choice in
 * the film before it is kept. Trying writes a live value, leaving reverts it, and keeping saves it
 * as a named step. What counts as worn is taken from the value stored at mount, since the film's
 * own value changes with every try.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import {
  VNA_COLOR_GRADING_EFFECT_PRESETS,
  VNA_COLOR_GRADING_GRADE_PRESETS,
} from '@vantora/core/grading/gradingPresets.data.ts';
import { normalizeVnaColorGrading } from '@vantora/core/grading/normalizeGrading.ts';
import { chainWithVoice, VOICE_PRESETS, voiceOf } from '@vantora/core/lanes/voicePresets.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useState, type ComponentProps } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import type { TrackGroup } from '../../studio/tracks/audioGroups.ts';
import { TryOnMenu } from './TryOnMenu.tsx';

interface ItemsProps {
  clip: TimelineElement;
  disabled: boolean;
}

/** As it was when the menu opened: while it tries another one on, the film tells of that. */
const useStored = (value: string | undefined) => useState(value ?? null)[0];

/** How a clip wears the choices of one of its attributes. `step`: its name in the history. */
function useAttribute(
  clip: TimelineElement,
  attribute: string,
  step: string,
  valueOf: (choice: string | null) => string | null,
) {
  const { edits } = useFilm();
  return {
    // Trying and keeping pass through the same `valueOf`, so what is saved is what was seen.
    onTry: (choice: string | null) => edits.onSetElementAttributeLive(clip, attribute, valueOf(choice)),
    onLeave: () => edits.onRevertElementAttributeLive(clip, attribute),
    onKeep: (choice: string | null) => void edits.onSetElementAttributeQuiet(clip, attribute, valueOf(choice), step),
  };
}

const looks = { Colour: VNA_COLOR_GRADING_GRADE_PRESETS, Effects: VNA_COLOR_GRADING_EFFECT_PRESETS };

export function LookItems({ clip, disabled }: ItemsProps) {
  const grading = useStored(clip.colorGrading);
  // A look replaces the whole grading with just its preset. No look stays null and is not turned
  // into JSON.
  const wear = useAttribute(clip, names.colorGrading, 'Look', (look) => look && JSON.stringify({ preset: look }));
  return (
    <TryOnMenu
      {...wear}
      label="Look"
      worn={normalizeVnaColorGrading(grading)?.preset ?? null}
      none="As it was taken"
      sections={looks}
      disabled={disabled}
    />
  );
}

export function VoiceItems({ clip, disabled }: ItemsProps) {
  const chain = useStored(clip.fxChain);
  // Each voice is put into the chain as it was at first, so trying several in turn does not build
  // one upon another.
  const wear = useAttribute(clip, names.effects, 'Voice preset', (voice) => chainWithVoice(chain, voice));
  return <VoiceMenu {...wear} worn={voiceOf(chain)} disabled={disabled} />;
}

/** All sounds of a group pass through its effects. */
export function GroupVoiceItems({ group: { fxChain, id }, disabled }: { group: TrackGroup; disabled: boolean }) {
  // Same three steps as for a clip, but addressed by the group's id, as there is no single clip to
  // write to.
  const { edits } = useFilm();
  const chain = useStored(fxChain);
  return (
    <VoiceMenu
      worn={voiceOf(chain)}
      onTry={(voice) => edits.onSetAudioGroupAttributeLive(id, names.effects, chainWithVoice(chain, voice))}
      onLeave={() => edits.onRevertAudioGroupAttributeLive(id, names.effects)}
      onKeep={(voice) =>
        void edits.onSetAudioGroupAttributeQuiet(id, names.effects, chainWithVoice(chain, voice), 'Voice preset')
      }
      disabled={disabled}
    />
  );
}

/**
 * Clips and groups share the wording and the presets; the callers decide where a choice is
 * written.
 */
const VoiceMenu = (props: Omit<ComponentProps<typeof TryOnMenu>, 'label' | 'none' | 'sections'>) => (
  <TryOnMenu {...props} label="Voice" none="As it was recorded" sections={VOICE_PRESETS} />
);
