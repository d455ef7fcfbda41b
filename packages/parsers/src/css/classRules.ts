/** Rules of a style sheet as text, so that one can be changed and all others keep their bytes. */

export interface CssRule {
  /** As written, with a comment that stands before it. */
  selector: string;
  body: string;
  /** Of the first character that is no blank. */
  start: number;
  end: number;
}

/** Braces do not nest: what stands inside an at-rule's block is no rule of its own here. */
export function scanCssRules(css: string): CssRule[] {
  const rules: CssRule[] = [];
  let from = 0;
  for (let open = css.indexOf('{'); open !== -1; open = css.indexOf('{', from)) {
    const written = css.slice(from, open);
    const selector = written.trim();
    const start = from + written.length - written.trimStart().length;
    from = open + 1;
    if (selector === '') continue;
    const body = /^(?:"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|[^}"'])*/.exec(css.slice(from))![0];
    const end = Math.min(from + body.length + 1, css.length);
    rules.push({ selector, body, start, end });
    from = end;
  }
  return rules;
}

/** A later declaration of a property takes the earlier one's place. */
export function parseDeclarations(body: string): Map<string, string> {
  const declarations = new Map<string, string>();
  const part = /(?:"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|\((?:[^()"']|"[^"]*"|'[^']*')*\)|[^;"'(])+/g;
  for (const [declaration] of body.matchAll(part)) {
    const colon = declaration.indexOf(':');
    const property = declaration.slice(0, Math.max(colon, 0)).trim();
    const value = declaration.slice(colon + 1).trim();
    if (property !== '' && value !== '') declarations.set(property, value);
  }
  return declarations;
}

/** Sets styles of the first rule with that selector, or adds one. Null removes a property. */
export function setClassRuleStyles(css: string, selector: string, styles: Record<string, string | null>): string {
  const wanted = normalize(selector);
  const rule = scanCssRules(css).find((candidate) => normalize(candidate.selector) === wanted);
  const declarations = rule ? parseDeclarations(rule.body) : new Map<string, string>();
  for (const [property, value] of Object.entries(styles)) {
    if (value === null) declarations.delete(property);
    else declarations.set(property, value);
  }
  const written = [...declarations].map(([property, value]) => ` ${property}: ${value};`).join('');
  if (rule) return `${css.slice(0, rule.start)}${rule.selector} {${written} }${css.slice(rule.end)}`;
  if (declarations.size === 0) return css;
  return `${css}${css === '' || css.endsWith('\n') ? '' : '\n'}${selector} {${written} }\n`;
}

function normalize(selector: string): string {
  const bare = selector.replaceAll(/\/\*[^]*?\*\//g, ' ').trim();
  return bare.replaceAll(/\s+/g, ' ').replaceAll(/\s*([>+~,])\s*/g, '$1');
}
