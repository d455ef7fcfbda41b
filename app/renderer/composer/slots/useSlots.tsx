import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { useState } from 'react';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { attachToSlot } from '../draft/attachFiles.ts';
import type { PromptHandle } from '../prompt/PromptBox.tsx';
import type { PromptPlace } from '../prompt/promptPlace.ts';
import { pillKeyOf, referencesOf, replaceTokens, withoutPill, writePillToken } from '../references/promptReference.ts';
import type { Slot } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { SlotField, type SlotEditor } from './SlotField.tsx';
import { fileNouns } from './slots.data.ts';
import { assetKindOf, choiceOf, gapOf, takesFiles } from './slotWords.ts';

/** The slots of a prompt: what a press or a drop on one does, and the field that is open at it. */
export function useSlots(words: string, box: PromptHandle | null, { project }: PromptPlace) {
  const [openKey, setOpenKey] = useState<string>();
  const slots = referencesOf(words, 'slot');
  const slotOf = (key: string | undefined) => slots.find((slot) => pillKeyOf(slot) === key);
  const kindFor = (slot: Slot) => (gapOf(slot) ? 'image' : slot.kind);

  const replace = (slot: Slot) =>
    box?.rewrite((now) =>
      replaceTokens(now, (other) => (pillKeyOf(other) === pillKeyOf(slot) ? writePillToken(slot) : undefined)),
    );
  function fillWith(slot: Slot, files: readonly File[]) {
    const kind = kindFor(slot);
    const file = files.find(({ name }) => kind === 'file' || kindOf(name) === kind);
    const { v, paths, was = { v, paths } } = slot;
    if (file) replace({ ...slot, v: file.name, paths: undefined, copy: attachToSlot(project, file), was });
    else if (files.length > 0)
      noticeChannel('agent').showNotice(`“${slot.label}” takes a ${fileNouns[kind]}.`, 'error');
  }
  const editor: SlotEditor = {
    replace,
    fill: (slot, text) =>
      replace({ ...slot, v: text.trim() || undefined, paths: undefined, copy: undefined, was: undefined }),
    remove: (slot) => box?.rewrite((now) => withoutPill(now, pillKeyOf(slot))),
    pick(slot) {
      const accept = kindFor(slot) === 'file' ? '' : `${kindFor(slot)}/*`;
      void chooseFiles({ accept, multiple: false }).then((files) => fillWith(slot, files));
    },
  };

  function open(slot: Slot, byPress: boolean) {
    const isPlainFile = takesFiles(slot) && !gapOf(slot) && assetKindOf(slot) !== 'brand';
    if (isPlainFile && !(byPress && assetKindOf(slot))) editor.pick(slot);
    else setOpenKey(pillKeyOf(slot));
  }

  const shown = slotOf(openKey);
  return {
    slots,
    open,
    openUnpicked(): boolean {
      const slot = slots.find((one) => gapOf(one) && !choiceOf(one));
      if (slot) open(slot, true);
      return slot !== undefined;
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
