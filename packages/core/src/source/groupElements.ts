import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { escapeAttribute, setTagStyleProperty } from '@vantora/parsers/html/patchTag.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { openSource, type OpenSource } from './openSource.ts';

export interface GroupRequest {
  targets: readonly PatchTarget[];
  groupId: string;
  /** Pixels, in the members' parent. */
  bbox: { left: number; top: number; width: number; height: number };
  /** Each member's place in the group, and its lane. */
  rebases: readonly { target: PatchTarget; left: number; top: number; track?: number }[];
}

/** Puts elements into one that moves them together; a sentence where they cannot be grouped. */
export function wrapElements(
  html: string,
  { targets, groupId, bbox, rebases }: GroupRequest,
): { html: string } | { error: string } {
  const source = openSource(html);
  const members = [...new Set(targets.map((target) => source.find(target)))];
  const found = members.filter((member) => member !== null);
  const last = found.at(-1);
  if (!last || found.length < members.length) return { error: 'a grouped element is not in the file' };
  if (found.some((member) => member.parentNode !== last.parentNode)) {
    return { error: 'grouped elements must share a single parent' };
  }
  if (source.page.getElementById(groupId)) return { error: `the id "${groupId}" is taken` };

  for (const { target, left, top, track } of rebases) {
    const member = source.find(target);
    if (!member || !found.includes(member)) continue;
    place(source, member, left, top);
    if (track !== undefined) source.setAttribute(member, ATTRIBUTE.trackIndex, String(track));
  }
  const inOrder = found.toSorted((a, b) => a.sourceCodeLocation!.startOffset - b.sourceCodeLocation!.startOffset);
  const content = inOrder.map((member) => source.outer(member)).join('\n');
  const size = `position: absolute; left: ${bbox.left}px; top: ${bbox.top}px; width: ${bbox.width}px; height: ${bbox.height}px`;
  const group = `<div id="${escapeAttribute(groupId, '"')}" ${ATTRIBUTE.group}="" style="${size}">\n${content}\n</div>`;
  source.insertAfter(inOrder.at(-1)!, group);
  for (const member of found) source.remove(member);
  return { html: source.text() };
}

export interface Ungrouped {
  html: string;
  unwrapped: boolean;
  unwrappedGroupId?: string;
  groupCenter?: { cx: number; cy: number };
}

/** Puts a group's members back into its parent, where they are seen now. */
export function unwrapGroup(
  html: string,
  target: PatchTarget,
  tracks: readonly { target: PatchTarget; track: number }[] = [],
): Ungrouped {
  const source = openSource(html);
  const group = source.find(target);
  if (!group?.hasAttribute(ATTRIBUTE.group) || !group.parentElement) return { html, unwrapped: false };

  const [left, top, width, height] = ['left', 'top', 'width', 'height'].map((name) => pixels(group, name));
  for (const member of group.children)
    place(source, member, left! + pixels(member, 'left'), top! + pixels(member, 'top'));
  for (const { target: child, track } of tracks) {
    const member = source.find(child);
    if (member?.parentElement === group) source.setAttribute(member, ATTRIBUTE.trackIndex, String(track));
  }
  const content = group.children.map((member) => source.outer(member)).join('\n');
  source.insertAfter(group, content);
  source.remove(group);
  return {
    html: source.text(),
    unwrapped: true,
    groupCenter: { cx: left! + width! / 2, cy: top! + height! / 2 },
    ...(group.id === '' ? {} : { unwrappedGroupId: group.id }),
  };
}

function place(source: OpenSource, element: HtmlElement, left: number, top: number): void {
  source.editTag(element, (tag) =>
    setTagStyleProperty(setTagStyleProperty(tag, 'left', `${left}px`), 'top', `${top}px`),
  );
}

function pixels(element: HtmlElement, property: string): number {
  const style = element.getAttribute('style') ?? '';
  const value = new RegExp(`(?:^|;)\\s*${property}\\s*:\\s*(-?[\\d.]+)px`, 'i').exec(style)?.[1];
  return Number(value ?? 0);
}
