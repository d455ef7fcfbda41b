import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import { lastClosingTag } from '@vantora/parsers/html/scanTags.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { DocumentView, ElementView } from '../contract/elements.ts';
import { AUDIO_GROUP_TAG, COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { openSource } from './openSource.ts';

/** Stands in selectors and lane targets as it is. */
export const isAudioGroupId = (id: string): boolean => /^[a-z][\w-]*$/i.test(id);

/** Every group that a page has an element for or a member of, with its members' ids in the page's order. */
export function readAudioGroups(page: DocumentView) {
  const groups = new Map<string, { id: string; memberIds: string[]; element: ElementView | null }>();
  const groupOf = (id: string) => groups.get(id) ?? groups.set(id, { id, memberIds: [], element: null }).get(id)!;
  for (const member of page.querySelectorAll(`audio[${names.audioGroup}], video[${names.audioGroup}]:not([muted])`)) {
    const id = member.getAttribute(names.audioGroup);
    if (id && member.id) groupOf(id).memberIds.push(member.id);
  }
  for (const element of page.querySelectorAll(`${AUDIO_GROUP_TAG}[id]`)) groupOf(element.id).element ??= element;
  return [...groups.values()];
}

/** The page with the element that a group's volume and effects are written on. */
export function ensureAudioGroupElement(html: string, id: string, label?: string): string {
  const holder = openSource(html).find({ id });
  if (holder?.localName === AUDIO_GROUP_TAG) return html;
  if (holder) throw new Refusal(`Cannot create audio group: id ${id} is already used in this file`);
  const named = label ? ` ${names.label}="${escapeAttribute(label, '"')}"` : '';
  const element = `<${AUDIO_GROUP_TAG} id="${escapeAttribute(id, '"')}"${named}></${AUDIO_GROUP_TAG}>`;
  const at = lastClosingTag(html, 'body');
  return at === -1 ? `${html}\n${element}\n` : `${html.slice(0, at)}  ${element}\n  ${html.slice(at)}`;
}
