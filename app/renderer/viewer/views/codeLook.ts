/*
 * Gives the code editor its language by the file's ending, and its theme and syntax colours. The
 * colours are CSS variables of the page, so a change to the page's colours reaches the editor
 * without building the extension again.
 */
import { css } from '@codemirror/lang-css';
import { html } from '@codemirror/lang-html';
import { javascript } from '@codemirror/lang-javascript';
import { json } from '@codemirror/lang-json';
import { markdown } from '@codemirror/lang-markdown';
import { HighlightStyle, syntaxHighlighting } from '@codemirror/language';
import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { tags } from '@lezer/highlight';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

/**
 * Holds the language functions uncalled, so a language is set up only for a file that needs it.
 * The patterns are anchored at the end and ignore case: "Logo.SVG" is read as HTML, while
 * "site.css.map" matches none.
 */
const languages: readonly [ending: RegExp, language: () => Extension][] = [
  [/\.(?:html?|svg|xml)$/i, html],
  [/\.css$/i, css],
  [/\.(?:m?js|ts)$/i, javascript],
  [/\.json$/i, json],
  [/\.(?:md|markdown)$/i, markdown],
];

/**
 * The first matching ending wins. A file with no match gets an empty list, which CodeMirror
 * accepts as an extension that adds nothing, so it opens as plain text.
 */
export const languageOf = (path: ProjectPath): Extension =>
  languages.find(([ending]) => ending.test(path))?.[1]() ?? [];

/** In the colours of the page, which follow its chrome. */
export const codeLook: Extension = [
  EditorView.theme({
    '&': { height: '100%', color: 'inherit', fontSize: '12px' },
    '&.cm-focused': { outline: 'none' },
    '.cm-scroller': { fontFamily: 'var(--font-mono)', lineHeight: '21px', padding: '12px 0' },
    '.cm-content': { caretColor: 'var(--accent-ink)' },
    '.cm-cursor': { borderLeftColor: 'var(--accent-ink)' },
    '.cm-gutters': { backgroundColor: 'transparent', color: 'var(--ink-3)', border: 'none', paddingLeft: '12px' },
    '.cm-activeLine, .cm-activeLineGutter': { backgroundColor: 'var(--hover)' },
    '&.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground, .cm-selectionBackground': {
      backgroundColor: 'var(--accent-soft)',
    },
  }),
  syntaxHighlighting(
    HighlightStyle.define([
      { tag: [tags.tagName, tags.keyword, tags.heading], color: 'var(--clip-text-ink)' },
      { tag: [tags.attributeName, tags.propertyName, tags.definition(tags.variableName)], color: 'var(--ink-2)' },
      { tag: [tags.string, tags.attributeValue], color: 'var(--clip-sound-ink)' },
      { tag: [tags.number, tags.bool, tags.null, tags.color, tags.unit], color: 'var(--clip-video-ink)' },
      { tag: [tags.comment, tags.punctuation, tags.meta], color: 'var(--ink-3)' },
    ]),
  ),
];
