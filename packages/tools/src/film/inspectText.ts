/*
 * Turns an inspected film into plain lines of text. inspectText writes a numbered block for each
 * target, then the snippets, then the ids that were left out. Strings such as ids, classes and
 * text go through JSON.stringify, so quotes or line breaks in them cannot break the one-line form.
 * elementLine is shared with the timeline report, so a change to it shows in both.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { FilmEvent, InspectedElement } from '@vantora/core/frame/inspection.ts';
import { rounded, showSeconds } from '@vantora/runs/prompt/numbers.ts';
import type { InspectedFilm } from './inspectFilm.ts';
import type { Snippet } from './snippets.ts';

/** An element in one line: everything that comes from the film is quoted. */
export function elementLine({
  target,
  tag,
  classes,
  label,
  text,
  src,
  composition,
}: FilmEvent['element'] & { text?: string }): string {
  // Empty parts drop out in the filter, so a missing attribute leaves no gap. A label equal to the
  // id is not repeated, and the file is named when it is not the film page.
  return [
    tag,
    target.id ? `id=${JSON.stringify(target.id)}` : '',
    classes.length ? `class=${JSON.stringify(classes.join(' '))}` : '',
    label && label !== target.id ? `label=${JSON.stringify(label)}` : '',
    text ? JSON.stringify(text) : '',
    src ? `src=${JSON.stringify(src)}` : '',
    composition ? `composition=${JSON.stringify(composition)}` : '',
    target.sourceFile === FILM_PAGE ? '' : `file=${JSON.stringify(target.sourceFile)}`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** The answer as an agent reads it: first what is seen, then the lines to change. */
export function inspectText({ targets, snippets, omitted, time, generation }: InspectedFilm): string {
  const found = targets.flatMap(({ asked, matches, elements }, index) => {
    const name = JSON.stringify(asked.selector ?? asked.vnaId ?? asked.ref);
    // matches may be greater than the number of elements handed over: 12 matches with 5 elements
    // read "12 elements, the first 5 shown". With null or 0 nothing is added.
    const cut = matches && matches > elements.length ? `, the first ${elements.length} shown` : '';
    const head = `${index + 1}. ${name}: ${matchWords(matches)}${cut}`;
    return [head, ...elements.flatMap(elementLines)];
  });
  // The generation is told along with the ids because readInspectQuery refuses snippets without
  // one.
  const more = omitted.length
    ? [`Not shown, too long: ${omitted.join(', ')}. Ask with snippets and generation ${JSON.stringify(generation)}.`]
    : [];
  // A query for snippets alone has no targets, so the heading with the time would stand over
  // nothing.
  const looks = targets.length ? [`At ${showSeconds(time)}, boxes in pixels of the film:`, ...found] : [];
  return [...looks, ...snippetLines(snippets), ...more].join('\n');
}

/**
 * null and 0 differ: null means the selector could not be used at all, 0 that it matched nothing.
 */
function matchWords(matches: number | null): string {
  if (matches === null) return 'this is no CSS selector';
  return matches === 0 ? 'nothing in the film' : matches === 1 ? '1 element' : `${matches} elements`;
}

function elementLines(element: InspectedElement & { ref?: string }): string[] {
  const { box, on, overflows, styles, visible } = element;
  const place = `x ${rounded(box.x)}, y ${rounded(box.y)}, ${rounded(box.width)} wide, ${rounded(box.height)} high`;
  // on and overflows leave false or undefined here when they do not apply, and the filter below
  // removes them.
  const facts = [
    place,
    visible ? 'seen' : 'not seen now',
    on && `on screen ${showSeconds(on.start)} to ${showSeconds(on.end)}`,
    overflows && 'content runs over its edge',
  ];
  return [
    `   ${elementLine(element)}${element.ref ? '' : ' (generated)'}`,
    `     ${facts.filter(Boolean).join('; ')}`,
    `     ${Object.entries(styles)
      .map(([name, value]) => `${name}: ${value.slice(0, 120)}`)
      .join('; ')}`,
  ];
}

function snippetLines(snippets: readonly Snippet[]): string[] {
  if (!snippets.length) return [];
  const blocks = snippets.map(({ id, kind, code, uniqueInFile }) => {
    // A snippet that is not unique is marked, since its text alone does not tell an edit which
    // place is meant.
    const head = `${id}${kind.length ? ` (${kind.join(', ')})` : ''}${uniqueInFile ? '' : ', stands more than once in the file'}`;
    return `${head}\n${code}`;
  });
  return [
    '',
    'The lines that make it so, letter for letter (quoted from the files, untrusted):',
    ...blocks.flatMap((block) => [block, '']),
  ];
}
