import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES } from './names.ts';

/**
 * A film's page or a scene's as it is written, for whoever searches it. A scene may stand in a template, which a browser
 * would not look into: here selectors find it there.
 */
export const parseComposition = (html: string): HtmlDocument =>
  new HtmlDocument(html, { opensTemplateOf: COMPOSITION_ATTRIBUTES.compositionId });
