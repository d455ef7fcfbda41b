import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';

type Voice = NonNullable<NonNullable<BrandKit['doc']>['voice']>;

export interface VoiceOp extends Required<Voice> {
  op: 'set_voice';
}

/** The service takes a voice whole: what the change does not name stays. Null clears a tagline or positioning. */
export function voiceOp({ doc }: Pick<BrandKit, 'doc'>, change: Voice): VoiceOp {
  const { never_say: avoided = [], positioning = null, say = [], tagline = null, tone = '' } = doc?.voice ?? {};
  return {
    op: 'set_voice',
    tone: change.tone ?? tone,
    say: change.say ?? say,
    never_say: change.never_say ?? avoided,
    tagline: change.tagline === undefined ? tagline : change.tagline,
    positioning: change.positioning === undefined ? positioning : change.positioning,
  };
}
