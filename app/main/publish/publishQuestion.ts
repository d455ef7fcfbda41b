/*
 * Puts a post into the words of the question that the person answers before it goes out. The
 * platform and the form decide where it goes and as what, a chosen time turns publishing into
 * scheduling, and `isFresh` decides whether the detail also names the folder and asks for care.
 */
import { platformNames } from '@vantora/publish/publishLoopback.ts';
import type { ReadyExport } from '@vantora/sharing/versions/exportSource.ts';
import type { PublishForm } from '@vantora/studio-contracts/publish/publishFields.ts';
import type { PublishPlatform } from '@vantora/studio-contracts/publish/publishRecords.ts';
import { basename, dirname } from 'node:path';
import type { WindowQuestion } from '../shell/askInWindow.ts';

const privacy = { public: 'a public video', unlisted: 'an unlisted video', private: 'a private video' };
const visibility = { PUBLIC: 'a post that anyone can see', CONNECTIONS: 'a post for your connections' };

/** In words that follow "goes to". */
function destinationOf(platform: PublishPlatform, account: string | undefined, form: PublishForm): string {
  const kind = platform === 'youtube' ? 'channel' : 'account';
  const place = `${platformNames[platform]} ${kind}`;
  const whose = account ? `the ${place} “${account}”` : `your ${place}`;
  // A form without a privacy is described as private. For a channel “Boats” and an unlisted film
  // the words end in “Boats” as an unlisted video.
  if (platform === 'youtube') return `${whose} as ${privacy[form.privacy_status ?? 'private']}`;
  if (platform === 'linkedin') return `${whose} as ${form.visibility ? visibility[form.visibility] : 'a post'}`;
  // Whatever is neither of the two above is described as a reel.
  return `${whose} as a reel ${form.share_to_feed ? 'that also shows in your feed' : 'that shows only in Reels'}`;
}

interface Publishing {
  platform: PublishPlatform;
  form: PublishForm;
  account: string | undefined;
  film: ReadyExport;
  /** Made in this run of the app, by this project. */
  isFresh: boolean;
}

/**
 * The ellipsis counts towards the limit: with 5, “harbour” becomes “harb…”.
 */
const short = (text: string, most: number) => (text.length > most ? `${text.slice(0, most - 1)}…` : text);

/** Enter means no: what is published cannot be taken back everywhere. */
export function publishQuestion({ account, film, form, isFresh, platform }: Publishing): WindowQuestion {
  const name = `“${short(basename(film.file), 120)}”`;
  const destination = destinationOf(platform, account, form);
  // Told in the computer's own language and time zone. Without a chosen time this stays falsy,
  // which picks the words for publishing at once.
  const time =
    form.scheduled_at &&
    new Date(form.scheduled_at).toLocaleString(undefined, { dateStyle: 'full', timeStyle: 'short' });
  // A title of nothing but spaces falls back to the name of the file.
  const title = short(form.title.trim() || basename(film.file), 120);
  return {
    message: `${time ? 'Schedule' : 'Publish'} “${title}” on ${platformNames[platform]}${time ? ` for ${time}` : ''}?`,
    detail: isFresh
      ? `The video you just exported, ${name}, goes to ${destination}.`
      : `${name} is in ${short(dirname(film.file), 200)}. It goes to ${destination}.\n\nPublish it only if it is the film you made from this project.`,
    yes: time ? 'Schedule' : 'Publish',
  };
}
