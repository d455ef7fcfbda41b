import {
  VNA_COLOR_GRADING_EFFECT_PRESETS,
  VNA_COLOR_GRADING_GRADE_PRESETS,
} from '@vantora/core/grading/gradingPresets.data.ts';
import { normalizeVnaColorGrading } from '@vantora/core/grading/normalizeGrading.ts';
import { chainWithVoice, VOICE_PRESETS, voiceOf } from '@vantora/core/lanes/voicePresets.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { TryOnMenu } from './TryOnMenu.tsx';

interface ItemsProps {
  clip: TimelineElement;
  disabled: boolean;
}

const looks = { Colour: VNA_COLOR_GRADING_GRADE_PRESETS, Effects: VNA_COLOR_GRADING_EFFECT_PRESETS };

export function LookItems({ clip, disabled }: ItemsProps) {
  return (
    <TryOnMenu
      clip={clip}
      label="Look"
      step="Look"
      attribute="data-color-grading"
      worn={normalizeVnaColorGrading(clip.colorGrading ?? null)?.preset ?? null}
      valueOf={(look) => look && JSON.stringify({ preset: look })}
      none="As it was taken"
      sections={looks}
      disabled={disabled}
    />
  );
}

export function VoiceItems({ clip, disabled }: ItemsProps) {
  const { fxChain = null } = clip;
  return (
    <TryOnMenu
      clip={clip}
      label="Voice"
      step="Voice preset"
      attribute="data-fx-chain"
      worn={voiceOf(fxChain)}
      valueOf={(voice) => chainWithVoice(fxChain, voice)}
      none="As it was recorded"
      sections={VOICE_PRESETS}
      disabled={disabled}
    />
  );
}
