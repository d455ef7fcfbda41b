/*
 * Fills, empties and removes the slots of a prompt, through the file picker, a drop or the field
 * that is open at one. The slots are read from the words on each render, and a change goes back as
 * a rewrite through the box, so the words stay the one record of them. Picked and dropped files
 * meet in fillWith, which matches them to the slot's kind. askForMissing looks for what is still
 * unfilled and opens the field or the picker for it.
 */
import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { useRef, useState } from 'react';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence, track } from '../../frame/reports.ts';
import { attachToSlot } from '../draft/attachFiles.ts';
import type { PromptHandle } from '../prompt/PromptBox.tsx';
import type { PromptPlace } from '../prompt/promptPlace.ts';
import { pillKeyOf, referencesOf, replaceTokens, withoutPill, writePillToken } from '../references/promptReference.ts';
import type { Slot } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { SlotField, type SlotEditor } from './SlotField.tsx';
import { fileNouns } from './slots.data.ts';
import { assetKindOf, choiceOf, gapOf, holdsFile, takesFiles } from './slotWords.ts';

const isMedium = (kind: string) => /^(?:image|audio|video)$/.test(kind);

/** The slots of a prompt: what a press or a drop on one does, and the field that is open at it. */
export function useSlots(words: string, box: PromptHandle | null, { project }: PromptPlace) {
  // Holds the key, not the slot, so the field shows the slot as the words now have it and goes
  // away when its pill does.
  const [openKey, setOpenKey] = useState<string>();
  /** What the words still need before they can go, or why a file could not be had. */
  const [notice, setNotice] = useState('');
  // A ref takes effect at once, so a second press before the next render cannot open another
  // picker.
  const choosing = useRef(false);
  const slots = referencesOf(words, 'slot');
  const slotOf = (key: string | undefined) => slots.find((slot) => pillKeyOf(slot) === key);
  const kindFor = (slot: Slot) => (gapOf(slot) ? 'image' : slot.kind);

  // Works on the words at the time of the rewrite and finds the slot by its pill key, so the slot
  // passed in must keep its key. Undefined leaves a token as it is.
  const replace = (slot: Slot) =>
    box?.rewrite((now) =>
      replaceTokens(now, (other) => (pillKeyOf(other) === pillKeyOf(slot) ? writePillToken(slot) : undefined)),
    );
  /** `then`: what waited for the file. */
  function fillWith(slot: Slot, files: readonly File[], then?: () => void) {
    const kind = kindFor(slot);
    // The first file that fits wins and the others are ignored; a slot of kind "file" takes
    // whatever comes first.
    const file = files.find(({ name }) => kind === 'file' || kindOf(name) === kind);
    // `was` takes the value from before the first file. When a second file replaces the first, the
    // older `was` is carried on.
    const { v, paths, was = { v, paths } } = slot;
    if (file) {
      track(`remix_slot_filled:${slot.kind}`);
      replace({ ...slot, v: file.name, paths: undefined, copy: attachToSlot(project, file), was });
      setNotice('');
      if (then) requestAnimationFrame(then);
    } else if (files.length > 0)
      noticeChannel('agent').showNotice(`“${slot.label}” takes a ${fileNouns[kind]}.`, 'error');
  }
  async function pick(slot: Slot, then?: () => void) {
    if (choosing.current) return;
    choosing.current = true;
    try {
      const accept = kindFor(slot) === 'file' ? '' : `${kindFor(slot)}/*`;
      fillWith(slot, await chooseFiles({ accept, multiple: false }), then);
    } catch (failure) {
      setNotice(failureSentence(failure, "Couldn't open the file picker. Try again."));
    } finally {
      // Runs after a failure too; otherwise one error would block the picker for good.
      choosing.current = false;
    }
  }
  const editor: SlotEditor = {
    replace,
    choose(slot) {
      track(`remix_slot_filled:${slot.kind}`);
      replace(slot);
      setNotice('');
    },
    fill(slot, text) {
      if (text.trim()) track(`remix_slot_filled:${slot.kind}`);
      // Typed text takes the place of a file, so all traces of the file go with it. Blank text
      // leaves the slot empty.
      replace({ ...slot, v: text.trim() || undefined, paths: undefined, copy: undefined, was: undefined });
    },
    remove(slot) {
      track(`remix_slot_removed:${slot.kind}`);
      box?.rewrite((now) => withoutPill(now, pillKeyOf(slot)));
      setNotice('');
    },
    pick: (slot) => void pick(slot),
  };

  function open(slot: Slot, byPress: boolean) {
    // Brands and gaps can be filled in more ways than with a file, so they get the field. A
    // pressed "person" slot gets it too, while the reference video, which is no asset, goes
    // straight to the picker.
    const isPlainFile = takesFiles(slot) && !gapOf(slot) && assetKindOf(slot) !== 'brand';
    if (isPlainFile && !(byPress && assetKindOf(slot))) editor.pick(slot);
    else setOpenKey(pillKeyOf(slot));
  }

  const shown = slotOf(openKey);
  return {
    slots,
    open,
    notice,
    pick,
    /** Answers whether something is missing that the words need; `then` goes on once the person has given a file. */
    askForMissing(then?: () => void): boolean {
      // A gap is open until a choice is made, and a brand or "other" until it has a value. Assets
      // that take media are left to the search for an empty file slot below.
      const isOpen = (one: Slot) =>
        gapOf(one) ? !choiceOf(one) : assetKindOf(one) !== undefined && !isMedium(one.kind) && !one.v;
      const gap = slots.find(isOpen);
      const empty = slots.find((one) => isMedium(kindFor(one)) && takesFiles(one) && !holdsFile(one));
      if (gap) open(gap, true);
      else if (empty) {
        setNotice(`Add your ${fileNouns[kindFor(empty)]} to start`);
        void pick(empty, then);
      }
      return (gap ?? empty) !== undefined;
    },
    /** Answers whether a slot has taken it. */
    takeDrop(data: DataTransfer, target: EventTarget): boolean {
      if (data.types.includes('Files')) {
        const slot = slotOf((target as Element).closest<HTMLElement>('[data-pill-key]')?.dataset.pillKey);
        if (!slot || !takesFiles(slot)) return false;
        fillWith(slot, [...data.files]);
        return true;
      }
      const slot = slots.find(({ kind }) => kind === 'link');
      // The address must fill a whole line, so a link in the middle of a sentence is not taken.
      const address = /^https?:\/\/\S+$/m.exec(data.getData('text/uri-list') || data.getData('text/plain'))?.[0];
      if (slot && address) editor.fill(slot, address);
      return Boolean(slot && address);
    },
    field: shown && box && (
      <SlotField
        key={openKey}
        slot={shown}
        box={box}
        editor={editor}
        onClose={() => setOpenKey((now) => (now === openKey ? undefined : now))}
      />
    ),
  };
}

export type Slots = ReturnType<typeof useSlots>;
