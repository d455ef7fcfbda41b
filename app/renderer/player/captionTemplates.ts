/** The caption looks that the maker's file service offers, at `captionTemplatePath`. */
const TEMPLATES: readonly string[] = ['caption-amber-serif-glow', 'caption-antique-serif-reveal'];
const VERSION = '0.6.17';
const PREFIX = 'zentrik-';

export function captionTemplateOf(itemName: string): string | undefined {
  // The cut goes by length alone, so its result counts only together with the prefix check in the
  // next line.
  const template = itemName.slice(PREFIX.length);
  return itemName.startsWith(PREFIX) && TEMPLATES.includes(template) ? template : undefined;
}

export const catalogNameOf = (template: string): string => PREFIX + template;

/**
 * Puts the name into the path unchecked; pass it only what captionTemplateOf has answered, which
 * is sure to be on the list.
 */
export const captionTemplatePath = (template: string): string =>
  `vantora/caption-templates/${VERSION}/${template}/index.html`;

export function captionTemplateTitle(template: string): string {
  const words = template.replace(/^caption-/, '').split('-');
  return words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(' ');
}
