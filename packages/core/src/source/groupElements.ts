/*
 * Puts sibling elements of a page into one absolutely placed div, and dissolves such a div again.
 * Both ways the members are first edited where they stand, then their text is copied to the new
 * spot and the old one is removed. Grouping leaves the timeline script alone. Ungrouping also
 * rewrites it, so that tweens of the group go on as tweens of its members.
 */
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { escapeAttribute, setTagStyleProperty } from '@vantora/parsers/html/patchTag.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { copyTweensToSelector } from '../gsap/cutTweens.ts';
import { parseForWrite } from '../gsap/scriptPatch.ts';
import { insertBaseSet, removeTweensOf } from '../gsap/writeTweens.ts';
import { openSource, type OpenSource } from './openSource.ts';
import { dropIdStyles } from './shareStyles.ts';
import { editTimelineScript } from './timelineScript.ts';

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
  // Two targets may name one element, which must be moved once only. Missing ones collapse into a
  // single null, which still makes this list longer than the found one; an empty list of targets
  // ends in the same error.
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
  // Targets may come in another order than the page's, which decides what paints over what among
  // equals.
  const inOrder = found.toSorted((a, b) => a.sourceCodeLocation!.startOffset - b.sourceCodeLocation!.startOffset);
  // Read after the edits above and before the removals below, so that the copies carry the new
  // places and lanes.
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
  // In the pixels of the parent. A group at 100, 50 that measures 200 by 100 has its middle at
  // 200, 100. A member at 20, 10 in it goes to 120, 60, and the middle then lies 80, 40 from that
  // member's own corner.
  const center = { cx: left! + width! / 2, cy: top! + height! / 2 };
  const members = group.children.map((member, at) => {
    const [x, y] = [left! + pixels(member, 'left'), top! + pixels(member, 'top')];
    place(source, member, x, y);
    // Tweens are handed down by id, so a member without one needs it first; the third child of a
    // group g asks for g-3.
    if (group.id && !member.id) source.setAttribute(member, 'id', source.freeId(`${group.id}-${at + 1}`));
    return { id: member.id, x: center.cx - x, y: center.cy - y };
  });
  for (const { target: child, track } of tracks) {
    const member = source.find(child);
    if (member?.parentElement === group) source.setAttribute(member, ATTRIBUTE.trackIndex, String(track));
  }
  const content = group.children.map((member) => source.outer(member)).join('\n');
  source.insertAfter(group, content);
  source.remove(group);
  // Tweens are looked up by the group's id, so without one there is nothing to hand down.
  if (group.id === '') return { html: source.text(), unwrapped: true, groupCenter: center };
  const moved = editTimelineScript(source.text(), (script) => handDown(script, group.id, members));
  return { html: dropIdStyles(moved, group.id), unwrapped: true, groupCenter: center, unwrappedGroupId: group.id };
}

/** What moved the group moves each of its members, turning and growing around the point that was the group's middle. */
function handDown(script: string, groupId: string, members: readonly { id: string; x: number; y: number }[]): string {
  const group = `#${groupId}`;
  const own = parseForWrite(script)?.located.filter(({ animation }) => animation.targetSelector === group) ?? [];
  if (own.length === 0) return script;
  // A plain shift looks the same around whatever point; turning, scaling and skewing do not, so
  // only these need the origin set.
  const turns = own.some(({ animation }) => /rotat|scale|skew/i.test(JSON.stringify(animation)));
  let text = script;
  for (const { id, x, y } of members) {
    // Comes before the group's tweens are removed, since the copies are made from them.
    text = copyTweensToSelector(text, group, `#${id}`, 0);
    if (turns) text = insertBaseSet(text, `#${id}`, 0, { transformOrigin: `${x}px ${y}px` });
  }
  return removeTweensOf(text, new Set([group]));
}

function place(source: OpenSource, element: HtmlElement, left: number, top: number): void {
  source.editTag(element, (tag) =>
    setTagStyleProperty(setTagStyleProperty(tag, 'left', `${left}px`), 'top', `${top}px`),
  );
}

/**
 * Reads the inline style alone; a property that is absent or not in px counts as 0. The name must
 * follow the start or a semicolon, so that margin-left is not taken for left.
 */
function pixels(element: HtmlElement, property: string): number {
  const style = element.getAttribute('style') ?? '';
  const value = new RegExp(`(?:^|;)\\s*${property}\\s*:\\s*(-?[\\d.]+)px`, 'i').exec(style)?.[1];
  return Number(value ?? 0);
}
