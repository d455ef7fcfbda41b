/*
 * Gathers voices from three lists: the person's own, the stock ones and the library. Only the
 * library is filtered by language, gender and words, page by page until enough match; the other
 * two are passed on as they come. A list that can't be read is told of in the result beside the
 * others, but a library that fails before anything fits makes the whole answer a refusal.
 */
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import type { Refused } from '../reply.ts';
import type { VoicePages } from './voicePages.ts';

export interface VoiceWish {
  words?: string | undefined;
  /** A code, or a name as the catalogue writes it. */
  language?: string | undefined;
  gender?: string | undefined;
  limit: number;
  /** Of the voices that everybody has: the page after the last one. */
  stock_token?: string | undefined;
}

/**
 * Bounds the search when few voices match, as each page is a request of its own.
 */
const mostPages = 20;
const shown = ({ gender, language, name, voice_id }: Voice) => ({ voice_id, name, language, gender });

/** For an agent: who could speak this, the person's own voices first. */
export async function findVoices(pages: VoicePages, wish: VoiceWish, signal: AbortSignal): Promise<object> {
  const [own, stock] = [await pages.readAll('private', signal), await pages.read('public', wish.stock_token, signal)];
  const fits = (voice: Voice) =>
    isLanguage(voice.language, wish.language) &&
    (!wish.gender || String(voice.gender).toLowerCase() === wish.gender.toLowerCase());
  const words = (wish.words ?? '').toLowerCase().split(/\W+/).filter(Boolean);
  // Looks through the voice's whole JSON, field names included, and every word has to occur
  // somewhere. Without words, all voices pass.
  const named = (voice: Voice) => words.every((word) => JSON.stringify(voice).toLowerCase().includes(word));

  const found: Voice[] = [];
  let failure: Refused | undefined;
  let token: string | null = null;
  // Only voices that match the words count towards the limit, but `found` keeps all that fit
  // language and gender: they are the fallback when no words match.
  for (let page = 0; page < mostPages && found.filter(named).length < wish.limit; page++) {
    const answer = await pages.read('library', token, signal);
    if ('answer' in answer) {
      failure = answer;
      break;
    }
    found.push(...answer.voices.filter(fits));
    token = answer.next;
    if (token === null) break;
  }
  // With voices in hand, a later page's failure only becomes a warning.
  if (failure && found.length === 0) return failure;
  const matches = found.filter(named);
  return {
    voices: (matches.length ? matches : found).slice(0, wish.limit).map(shown),
    ...(words.length && !matches.length && { note: 'No voice name matched; these are the closest list.' }),
    ...(failure && { warning: failure.answer }),
    ...('answer' in own
      ? { your_clones_unavailable: own.answer }
      : { your_clones: own.voices.map(({ status, ...voice }) => ({ ...shown(voice), status })) }),
    ...('voices' in own && own.warning && { your_clones_warning: own.warning }),
    ...('answer' in stock
      ? { stock_voices_unavailable: stock.answer }
      : {
          stock_voices: stock.voices.slice(0, wish.limit).map(shown),
          ...(stock.next && { stock_voices_next_token: stock.next }),
        }),
  };
}

function isLanguage(spoken: unknown, wanted: string | undefined): boolean {
  if (!wanted) return true;
  // `pt-BR` gives the code `pt` and the name `portuguese`, and a voice may state either. `English`
  // has more than three letters, so it is taken as a name already. The comparison is with the
  // voice's whole language text.
  const code = /^[a-z]+/i.exec(wanted)?.[0].toLowerCase() ?? '';
  const name = code.length <= 3 ? nameOf(code) : code;
  const said = String(spoken ?? '').toLowerCase();
  return said === name || said === code;
}

/**
 * `of` throws on a malformed code, such as a single letter; the code then stands for itself.
 */
function nameOf(code: string): string {
  try {
    return new Intl.DisplayNames('en', { type: 'language' }).of(code)?.toLowerCase() ?? code;
  } catch {
    return code;
  }
}
