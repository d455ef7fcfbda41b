/*
 * Reads a film's plan, written as a text table, into the frames of a storyboard. The bytes are
 * decoded, rowsOf finds the table and names its cells by heading, and frameOf turns a row into a
 * frame or null. One row without a valid frame refuses the whole plan, so the frames and the
 * numbers returned beside them match by position.
 */
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { checkSyncedPath, PathPolicyError } from '../paths/pathPolicy.ts';

/** One picture of a film's plan, as the page of a review shows it. */
interface BoardFrame {
  title: string;
  /** To be read on the picture, or else to be heard. */
  words: string;
  act: string;
  description: string;
  timing: string;
  still: ProjectPath | null;
}

export interface StoryboardBoard {
  version: 1;
  /** Of the plan that it was made from. */
  source_sha256: string;
  frames: BoardFrame[];
}

export const largestBoardBytes = 512 * 1024;
const mostFrames = 200;
const mostLetters = 4000;

/** What the columns of a plan are called. */
const columns = {
  number: /^(?:#|no\.?|frame|beat)$/,
  title: /^title$/,
  act: /^act$/,
  timing: /^(?:seconds|time|timing)$/,
  scene: /^(?:seen|scene|picture)$/,
  words: /^words\b/,
  heard: /^(?:heard|voice|voiceover|sound)$/,
  still: /^still$/,
};
type Row = Partial<Record<keyof typeof columns, string>>;

const columnOf = (heading: string) =>
  Object.entries(columns).find(([, pattern]) => pattern.test(heading.toLowerCase()))?.[0];

/**
 * A pipe after a backslash belongs to the text: "| 1 | a \| b |" gives the cells "1" and "a | b".
 */
const cellsOf = (line: string) =>
  line
    .trim()
    .replaceAll(/^\||(?<!\\)\|$/g, '')
    .split(/(?<!\\)\|/)
    .map((cell) => cell.replaceAll('\\|', '|').trim());

/** The rows of the first table that tells what is seen. */
function rowsOf(text: string): Row[] {
  const lines = text.split(/\r?\n/);
  // The table is known by its line of dashes, and the line above it must name a scene or title
  // column. Other tables before it are passed over.
  const rule = lines.findIndex((line, at) => {
    const names = cellsOf(lines[at - 1] ?? '').map(columnOf);
    return /^[\s:|-]*--[\s:|-]*$/.test(line) && (names.includes('scene') || names.includes('title'));
  });
  if (rule === -1) return [];
  const names = cellsOf(lines[rule - 1]!).map(columnOf);
  // The table ends at the first line without a pipe, or with the text.
  const end = lines.findIndex((line, at) => at > rule && !line.includes('|'));
  return lines.slice(rule + 1, end === -1 ? undefined : end).map((line) => {
    // Cells that say "none" or hold a lone dash become empty, and those under an unknown heading
    // are dropped.
    const cells = cellsOf(line).map((cell, at) => [names[at], /^(?:none\.?|[-–—])$/i.test(cell) ? '' : cell]);
    return Object.fromEntries(cells.filter(([name]) => name)) as Row;
  });
}

function frameOf(row: Row): BoardFrame | null {
  // The defaults step in for a missing cell, not for an empty one: an empty title stays empty and
  // makes the row fail below.
  const { act = '', heard = '', scene = '', still = '', timing = '', title = scene, words = heard } = row;
  // "Opening (0:00-0:04)" becomes the name "Opening" and the time "0:00-0:04", which goes before
  // the timing column.
  const [, name = title, time = timing] = /^(.+?)\s*\(([\d:.,\s–-]+s?)\)$/.exec(title) ?? [];
  // The scene is left out where it already serves as the title, and the heard text where it
  // already serves as the words.
  const told = [row.title === undefined ? '' : scene, words === heard || !words ? '' : heard];
  const frame = {
    ...{ title: name, act, timing: time, words: words || heard },
    description: told.filter(Boolean).join('\n\n'),
    still: still || null,
  };
  // Counted in code points, so that an emoji outside the basic plane is one letter, not two.
  const isShort = Object.values(frame).every((text) => text === null || Array.from(text).length <= mostLetters);
  return name && isShort && (!still || isPicture(still)) ? frame : null;
}

function isPicture(path: ProjectPath): boolean {
  try {
    return /\.(?:png|jpe?g|webp)$/i.test(checkSyncedPath(path));
  } catch (failure) {
    if (failure instanceof PathPolicyError) return false;
    throw failure;
  }
}

export const boardText = (board: StoryboardBoard): string => `${JSON.stringify(board)}\n`;

/** Null for a plan that no page could show whole. */
export function parseStoryboardBoard(source: Uint8Array): { board: StoryboardBoard; numbers: string[] } | null {
  if (source.length > largestBoardBytes) return null;
  let text: string;
  try {
    // With fatal set, bytes that are not UTF-8 throw instead of turning into replacement
    // characters.
    text = new TextDecoder('utf-8', { fatal: true }).decode(source);
  } catch {
    return null;
  }
  const rows = rowsOf(text);
  const frames = rows.map(frameOf).filter((frame) => frame !== null);
  if (!rows.length || rows.length > mostFrames || frames.length < rows.length) return null;
  const board: StoryboardBoard = { version: 1, source_sha256: contentHash(source), frames };
  // Measured again, because JSON adds field names and escapes and can outgrow its source.
  if (Buffer.byteLength(boardText(board)) > largestBoardBytes) return null;
  // "3" becomes "03"; a row without a number takes its position, counted from one.
  return { board, numbers: rows.map(({ number }, at) => (number || `${at + 1}`).padStart(2, '0')) };
}
