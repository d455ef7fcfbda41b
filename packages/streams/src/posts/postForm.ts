/*
 * Turns the words of a clip into the form that publishes it. The title is cleaned and cut first,
 * since the description opens with it; a sentence on why the clip was picked, the credit and the
 * hashtags follow. The check for delicate words stands apart: formOfPost does not call it, so a
 * caller has to ask.
 */
import type { PublishForm } from '@vantora/studio-contracts/publish/publishFields.ts';
import { channelAddress } from '@vantora/studio-contracts/streams/streamStatus.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { Decoration } from '../clips/makeClip.ts';
import { reasons } from '../moments/reasons.data.ts';

interface PostWords extends Decoration {
  /** The clip's own, where no hook was written. */
  title: string;
  why: string;
  channel: string | null;
  /** The frame that is the cover. */
  coverAt?: Seconds | undefined;
}

const longestTitle = 90;
/** In words that follow the hook. */
const because: [string, string][] = [
  [reasons.laughs, 'Chat couldn’t stop laughing.'],
  [reasons.raid, 'In the middle of a raid.'],
  [reasons.burst, 'Chat lost it.'],
  [reasons.viewers, 'Viewers clipped it right away.'],
];

/** What is better not said in the person's name without them. */
const delicate =
  /\b(?:suicid\w*|kill (?:my|your|him|her)self|rap(?:e[ds]?|ist)|nazi\w*|terroris\w*|porn\w*|nudes?|slurs?|dox+\w*|bomb threat|n[i1]gg\w*|f[a4]gg?\w*|retard\w*)\b/i;

/**
 * The line break keeps a phrase from forming out of the end of one text and the start of the
 * other. Missing texts are dropped first.
 */
export const isDelicate = ({ hook, punchline }: Decoration): boolean =>
  delicate.test([hook, punchline].filter(Boolean).join('\n'));

/** A platform takes no pointed brackets. */
const plain = (text: string) => text.replaceAll(/[<>]/g, '').replaceAll(/\s+/g, ' ').trim();

export function titleOfPost({ hook, title }: Pick<PostWords, 'hook' | 'title'>): string {
  const text = plain(hook ?? title);
  // The ellipsis counts towards the limit: of 100 characters the first 89 stay, any space at their
  // end goes, and the result has at most 90.
  return text.length > longestTitle ? `${text.slice(0, longestTitle - 1).trimEnd()}…` : text;
}

export function formOfPost(words: PostWords): PublishForm {
  const { channel, coverAt, hook, punchline, why } = words;
  const title = titleOfPost(words);
  // The order of the list decides where several reasons apply: the first entry found in `why`
  // gives the sentence.
  const reason = because.find(([one]) => why.includes(one))?.[1] ?? 'Live, as it happened.';
  const tags = [
    ...(/gta/i.test(`${hook ?? ''} ${punchline ?? ''}`) ? ['#gta6'] : []),
    ...(channel === null ? [] : [`#${channel}`]),
    ...['#gaming', '#funnymoments', '#Shorts'],
  ];
  // A title that ends in its own mark gets no full stop: “GTA again!” stays, “x” becomes “x.”.
  const paragraphs = [
    `${/[.!?…]$/.test(title) ? title : `${title}.`} ${reason}`,
    ...(channel === null ? [] : [`Credit: ${channelAddress(channel)}`]),
    tags.join(' '),
  ];
  return {
    ...{ title, description: paragraphs.join('\n\n'), tags: [], privacy_status: 'public', made_for_kids: false },
    ...(coverAt !== undefined && { thumbnail_at_seconds: coverAt }),
  };
}
