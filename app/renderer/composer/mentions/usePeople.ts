/*
 * Supplies the voices and avatars of the "@" menu, with the row under their list and the way to
 * read further. `usePeople` tells each of the two inner hooks whether its page is shown, and they
 * turn what the shared voice and presenter hooks know into rows, a loading mark, a failure or a
 * row asking for a key. When one avatar is opened, its looks are fetched and take the place of the
 * list of avatars.
 */
import type { ReferenceOf } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { useEffect, useState } from 'react';
import { useAccount } from '../../account/accountStore.ts';
import { useFlag } from '../../frame/flags.ts';
import { failureSentence } from '../../frame/reports.ts';
import { usePresenters } from '../../making/presenters/usePresenters.ts';
import { useTurnedPages, voiceMatcher } from '../../making/useTurnedPages.ts';
import { useVoices } from '../../making/useVoices.ts';
import type { Scope, Source } from './mentionModel.ts';
import type { MentionRow } from './mentionRows.ts';

/**
 * Names the avatar whose looks are opened; each look's reference carries this id and name too.
 */
type Avatar = Pick<ReferenceOf<'avatar'>, 'id' | 'name'>;

/** What the pages of voices and avatars show. */
export interface PeopleShown {
  scope: Scope;
  /** Whose avatars. */
  whose?: string | undefined;
  /** One of them, of whom there are several looks. */
  group?: Avatar | undefined;
}

const newVoice: MentionRow = { kind: 'action', action: 'voice', name: 'Record a voice…', trailing: '' };
const newAvatar: MentionRow = {
  kind: 'action',
  action: 'avatar',
  name: 'Make an avatar from a video or photo',
  trailing: '',
};
const needsKey: MentionRow = { kind: 'action', action: 'key', name: 'Add your Zentrik API key…', trailing: '' };

/** Who can speak in a film. They are asked for when their page is shown, and not offered without the maker's services. */
export function usePeople({ group, scope, whose }: PeopleShown, query: string) {
  const hasService = useAccount(({ account }) => account !== null);
  const canMake = useFlag('desktop-orrery-6');
  // Both inner hooks run on every render, as React requires, and the flag tells them whether their
  // page is the one shown.
  const voices = useVoiceRows(scope === 'voices', query);
  const { avatars, labels, more } = useAvatarRows(scope === 'avatars', { group, whose });
  return {
    voices: hasService ? voices.source : undefined,
    avatars: hasService && canMake ? avatars : undefined,
    /** Whose avatars there are; one of them is shown. */
    labels,
    /** Stays in sight under the list; nothing: the usual row. */
    foot: footOf(),
    /** The end of the list is near. */
    readOn: scope === 'voices' ? voices.more : scope === 'avatars' ? more : undefined,
  };

  // Declared below the return but hoisted, so it can be called above.
  function footOf(): MentionRow | null | undefined {
    if (scope === 'voices') return canMake ? newVoice : null;
    return scope === 'avatars' ? newAvatar : undefined;
  }
}

function useVoiceRows(wanted: boolean, query: string) {
  const list = useVoices(wanted);
  const { known, more } = list;
  // A voice without a status counts as active; one with any other status is left out.
  const speaking = (known?.voices ?? []).filter(({ status = 'ACTIVE' }) => status === 'ACTIVE');
  // Gets the number of matches among the voices read so far, while the rows below stay unfiltered
  // by the query.
  const next = useTurnedPages(list, query, speaking.filter(voiceMatcher(query)).length);
  const rows = speaking.map((voice): MentionRow => {
    const { language, name, type, voice_id: id } = voice;
    const trailing = type === 'private' ? 'Yours' : typeof language === 'string' ? language : '';
    return { kind: 'voice', name, trailing, reference: { t: 'voice', id, name }, voice };
  });
  return { source: sourceOf(), more: next === undefined ? undefined : () => void more(next) };

  // The order matters: a page that isn't shown gives an empty list, not a loading mark. A refusal
  // counts only while there are no rows, so a failure on a later page doesn't take away the voices
  // already read.
  function sourceOf(): Source {
    if (!wanted) return [];
    if (!known) return 'loading';
    const { refusal } = known;
    if (refusal && rows.length === 0) return refusal.need?.endsWith('key') ? [needsKey] : { failed: refusal.message };
    return rows;
  }
}

function useAvatarRows(wanted: boolean, { group, whose }: Pick<PeopleShown, 'group' | 'whose'>) {
  const { more, needsKey: lacksKey, next, reading, refusal, sources } = usePresenters(wanted);
  const looks = useLooks(group?.id);
  const labels = sources.map(({ label }) => label);
  // Falls back to the first source when `whose` is unset or names none of them.
  const shown = sources.find(({ label }) => label === whose) ?? sources[0];
  // A missing count means one look, which isn't mentioned; a count of 3 shows "3 looks".
  const people = (shown?.avatars ?? []).map(({ id, looks: count = 1, name }): MentionRow => {
    const trailing = count > 1 ? `${count} looks` : '';
    return { kind: 'avatar', name, trailing, reference: { t: 'avatar', id, name }, looks: count };
  });
  // Further pages are offered only under the last source, and not while the looks of one avatar
  // are open.
  const isLast = shown === sources.at(-1) && next !== null;
  return { avatars: sourceOf(), labels, more: !group && isLast ? more : undefined };

  function sourceOf(): Source {
    // Off the avatars page only the person's own are offered: `slice(0, undefined)` keeps them
    // all, `slice(0, 0)` keeps none.
    if (!wanted) return people.slice(0, shown?.label === 'Yours' ? undefined : 0);
    if (group)
      return looks === undefined ? 'loading' : 'failed' in looks ? looks : looks.map((look) => lookRow(group, look));
    // Avatars already read stay while more are being read. Past this line the list is empty and
    // either reading goes on or there is a refusal, which is why `refusal!` holds once reading is
    // ruled out.
    if (people.length > 0 || (!reading && refusal === null)) return people;
    return reading ? 'loading' : lacksKey ? [needsKey] : { failed: refusal! };
  }
}

/**
 * The row shows the look's name, but the reference keeps the avatar's id and name, with the look
 * inside it.
 */
const lookRow = ({ id, name }: Avatar, look: { id: string; name: string }): MentionRow => ({
  ...{ kind: 'avatar', name: look.name, trailing: '' },
  reference: { t: 'avatar', id, name, look },
});

function useLooks(group: string | undefined) {
  // `of` records whose looks these are, so that an answer for one avatar is not shown under
  // another.
  const [known, setKnown] = useState<{ of: string; looks: { id: string; name: string }[] | { failed: string } }>();
  useEffect(() => {
    if (group === undefined) return;
    // Set by the cleanup, so an answer that comes after the group changed or the menu closed is
    // ignored.
    let isGone = false;
    const keep = (looks: NonNullable<typeof known>['looks']) => isGone || setKnown({ of: group, looks });
    desktop.avatarLooks.list(group).then(
      (answer) =>
        keep(answer.at === 'ready' ? answer.value.map(({ id, name }) => ({ id, name })) : { failed: answer.message }),
      (failure: unknown) => keep({ failed: failureSentence(failure) }),
    );
    return () => void (isGone = true);
  }, [group]);
  // Undefined until the answer for this very group is in, which `sourceOf` shows as loading.
  return known?.of === group ? known?.looks : undefined;
}
