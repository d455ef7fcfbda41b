import {
  VNA_COLOR_GRADING_EFFECT_PRESETS,
  VNA_COLOR_GRADING_GRADE_PRESETS,
} from '@vantora/core/grading/gradingPresets.data.ts';
import { normalizeVnaColorGrading } from '@vantora/core/grading/normalizeGrading.ts';
import { chainWithVoice, VOICE_PRESETS, voiceOf } from '@vantora/core/lanes/voicePresets.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useState } from 'react';
import { TryOnMenu } from './TryOnMenu.tsx';

interface ItemsProps {
  clip: TimelineElement;
  disabled: boolean;
}

/** As it was when the menu opened: while it tries another one on, the film tells of that. */
const useStored = (value: string | undefined) => useState(value ?? null)[0];

const looks = { Colour: VNA_COLOR_GRADING_GRADE_PRESETS, Effects: VNA_COLOR_GRADING_EFFECT_PRESETS };

export function LookItems({ clip, disabled }: ItemsProps) {
  const grading = useStored(clip.colorGrading);
  return (
    <TryOnMenu
      clip={clip}
      label="Look"
      step="Look"
      attribute="data-color-grading"
      worn={normalizeVnaColorGrading(grading)?.preset ?? null}
      valueOf={(look) => look && JSON.stringify({ preset: look })}
      none="As it was taken"
      sections={looks}
      disabled={disabled}
    />
  );
}

export function VoiceItems({ clip, disabled }: ItemsProps) {
  const chain = useStored(clip.fxChain);
  return (
    <TryOnMenu
      clip={clip}
      label="Voice"
      step="Voice preset"
      attribute="data-fx-chain"
      worn={voiceOf(chain)}
      valueOf={(voice) => chainWithVoice(chain, voice)}
      none="As it was recorded"
      sections={VOICE_PRESETS}
      disabled={disabled}
    />
  );
}
