import type { ReferenceOf } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { create } from 'zustand';

type VoiceReference = ReferenceOf<'voice'>;

/** Somebody wants a voice of their own; `answer` ends the question. */
export const useVoiceAsk = create<{ answer: ((voice: VoiceReference | null) => void) | null }>(() => ({
  answer: null,
}));

/** Null: the person has given up. */
export const askForVoice = (): Promise<VoiceReference | null> =>
  new Promise((settle) => {
    useVoiceAsk.getState().answer?.(null);
    useVoiceAsk.setState({
      answer(voice) {
        useVoiceAsk.setState({ answer: null });
        settle(voice);
      },
    });
  });
