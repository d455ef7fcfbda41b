/*
 * Gives the chat its view of brand kits: the one a project uses, a way to choose another, the
 * things in kits that can be named, and the passing on of a choice to a project. It joins three
 * sources, the kit store, the choices and the records, and a listener hears all of them. Asking
 * for the chosen kit may start requests and returns what is known at once; what arrives later
 * reaches the listener through the same subscription. A choice by menu waits in useKitAsk until
 * its `answer` is called.
 */
import { WORKSPACE_KIT } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { accountNow, useAccount } from '../account/accountStore.ts';
import { signInFor } from '../account/signInFor.ts';
import type { ChatHost, ChosenKit } from '../frame/hosts/hosts.ts';
import { navigateTo } from '../frame/navigation/navigateTo.ts';
import { hexOf } from './colour.ts';
import { kitColors, kitFonts, kitMarks, kitTextStyles, mainColor, readable, sameHex } from './kitRecord.ts';
import { readRecord, recordNow, subscribeRecords } from './kitRecords.ts';
import { listedKit, nameOfKit, readKits, useKits } from './kitStore.ts';
import { later } from '../frame/screens/later.tsx';
import { choiceOnHome, kitOfProject, readChoice, subscribeChoices } from './projectKits.ts';

export interface KitAsk {
  project: Folder | null;
  /** What was pressed, beside which the menu opens. */
  by: Element | null;
  /**
   * Settles the promise that `choose` returned; null means that no kit was chosen. Only the first
   * call counts.
   */
  answer: (kit: ChosenKit | null) => void;
}

/** The menu of kits, opened by whatever part of the page asks for one. */
export const useKitAsk = create<{ ask: KitAsk | null; isOpen: boolean }>(() => ({ ask: null, isOpen: false }));

/**
 * Ids whose record has been asked for here, so that a read that fails is not sent again with each
 * call of faceOf.
 */
const asked = new Set<string>();
/**
 * The last face given out for each id, so that an unchanged one can be returned as the same
 * object.
 */
const known = new Map<string, ChosenKit>();

/** The same record until it changes. */
function faceOf(id: string): ChosenKit | null {
  const record = recordNow(id);
  // A kit that is listed but not read yet still has a face: its name, with no colours and no
  // fonts.
  if (!record && !listedKit(id)) return null;
  if (!record && !asked.has(id)) {
    asked.add(id);
    readRecord(id).catch(() => undefined);
  }
  const main = record && mainColor(record);
  // Main colour first: if only `b` is the main one, 1 - 0 is positive and `b` goes ahead. The
  // others compare as 0 and keep their order, as the sort is stable.
  const colours = record
    ? kitColors(record)
        .toSorted((a, b) => Number(sameHex(b.hex, main)) - Number(sameHex(a.hex, main)))
        .flatMap(({ hex, name }) => {
          // The service may tell it in another of the ways in which style sheets do.
          const own = hexOf(hex);
          return own ? { name: readable(name), hex: own } : [];
        })
    : [];
  // A family with several fonts is named once, at its first place.
  const fonts = record ? [...new Set(kitFonts(record).map(({ family }) => family))] : [];
  const face = { id, name: nameOfKit(id), colours, fonts };
  const before = known.get(id);
  // Both faces are built with their keys in the same order, so equal text means equal content.
  if (before && JSON.stringify(before) === JSON.stringify(face)) return before;
  known.set(id, face);
  return face;
}

export const kitsHost: ChatHost['brandKits'] = {
  read: readKits,
  subscribe(listener) {
    const stops = [useKits, { subscribe: subscribeChoices }, { subscribe: subscribeRecords }].map((store) =>
      store.subscribe(listener),
    );
    return () => stops.forEach((stop) => stop());
  },
  chosen(project) {
    if (accountNow()?.state !== 'signed-in') return null;
    // Not awaited: the answer below is what is known now.
    void readChoice(project);
    const id = kitOfProject(project);
    return id === null ? null : faceOf(id);
  },
  async choose(project) {
    // Taken before the wait, as signing in may move the focus.
    const by = document.activeElement;
    if (!(await signInFor('use your brand kits'))) return null;
    // An earlier question that is still open ends with null; otherwise its caller would wait for
    // ever once it is replaced.
    useKitAsk.getState().ask?.answer(null);
    return new Promise((answer) => useKitAsk.setState({ ask: { project, by, answer }, isOpen: true }));
  },
  // Every listed kit comes first, then the colours, text styles and marks of the chosen one if its
  // record is there. `name` is for reading, while `key` keeps the spelling of the record.
  things(project) {
    const own = kitsHost.chosen(project);
    const record = own && recordNow(own.id);
    const id = own?.id ?? '';
    return [
      ...(useKits.getState().list ?? []).map(({ brand_kit_id: kit }) => {
        const known = recordNow(kit);
        return { id: kit, name: nameOfKit(kit), of: 'Brand kit', accent: known && mainColor(known) };
      }),
      ...(record
        ? [
            ...kitColors(record).map(({ hex, name: key }) => ({
              ...{ id, name: readable(key), accent: hex, section: 'colors' as const, key },
            })),
            ...kitTextStyles(record).map(({ family, role: key }) => ({
              ...{ id, name: `${readable(key)}, ${family}`, section: 'typography' as const, key },
            })),
            ...kitMarks(record).map(({ name: key, note }) => ({
              ...{ id, name: note || readable(key), section: 'marks' as const, key },
            })),
          ].map((thing) => ({ ...thing, of: own!.name }))
        : []),
    ];
  },
  async apply(project, kit) {
    if (accountNow()?.state !== 'signed-in') return;
    // Awaited, unlike in `chosen`, because choiceOnHome is read right after it. A `kit` that is
    // given comes before the choice on the home page.
    await readChoice(null);
    const choice = kit ?? choiceOnHome();
    // Every project follows its workspace until somebody chooses.
    if (choice !== WORKSPACE_KIT) await desktop.brandKits.pick(project, choice);
  },
  show: ({ id }) => void navigateTo({ kind: 'kits', kitId: id }),
  Thumb: later(async () => (await import('./marks/KitThumb.tsx')).KitThumb),
};

/** Whether there is somebody who keeps brand kits. */
export const useKeepsKits = (): boolean => useAccount(({ account }) => account !== null);
