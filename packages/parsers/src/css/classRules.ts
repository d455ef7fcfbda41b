/** Rules of a style sheet as text, so that one can be changed and all others keep their bytes. */

export interface CssRule {
  /** As written, with a comment that stands before it. */
  selector: string;
  body: string;
  /** Where its first character stands that is no blank. */
  start: number;
  end: number;
}

const SIGNS = /\/\*[^]*?(?:\*\/|$)|"(?:\\[^]|[^"\\\n])*"|'(?:\\[^]|[^'\\\n])*'|url\([^"')]*\)|\\[^]|[{};]/gi;

/** The rules that stand in no other. At-rules, and what stands in their blocks, are none. */
export function scanCssRules(css: string): CssRule[] {
  const rules: CssRule[] = [];
  let [from, open, depth] = [0, 0, 0];
  const close = (at: number) => {
    const written = css.slice(from, open);
    const start = from + written.length - written.trimStart().length;
    const end = Math.min(at + 1, css.length);
    if (!/^(?:@|$)/.test(normalize(written)))
      rules.push({ selector: written.trim(), body: css.slice(open + 1, at), start, end });
    from = end;
  };
  for (const { 0: sign, index } of css.matchAll(SIGNS)) {
    if (sign === '{' && depth++ === 0) open = index;
    else if (depth === 0 && (sign === ';' || sign === '}')) from = index + 1;
    else if (sign === '}' && --depth === 0) close(index);
  }
  if (depth > 0) close(css.length);
  return rules;
}

/** A later declaration of a property takes the earlier one's place. */
export function parseDeclarations(body: string): Map<string, string> {
  const declarations = new Map<string, string>();
  for (const declaration of splitDeclarations(withoutComments(body))) {
    const colon = declaration.indexOf(':');
    const property = declaration.slice(0, Math.max(colon, 0)).trim();
    const value = declaration.slice(colon + 1).trim();
    if (property !== '' && value !== '') declarations.set(property, value);
  }
  return declarations;
}

const BOUNDS = /"(?:\\[^]|[^"\\])*"|'(?:\\[^]|[^'\\])*'|\\[^]|[();]/g;

/** Brackets stand within brackets, as a colour does in a gradient. */
function splitDeclarations(body: string): string[] {
  const parts: string[] = [];
  let [from, depth] = [0, 0];
  for (const { 0: sign, index } of body.matchAll(BOUNDS)) {
    if (sign === '(') depth += 1;
    else if (sign === ')') depth = Math.max(0, depth - 1);
    else if (sign === ';' && depth === 0) {
      parts.push(body.slice(from, index));
      from = index + 1;
    }
  }
  return [...parts, body.slice(from)];
}

/** Sets styles of the first rule with that selector, or adds one. Null removes a property. */
export function setClassRuleStyles(css: string, selector: string, styles: Record<string, string | null>): string {
  const wanted = normalize(selector);
  // A rule with others nested in it is left as it is; a new one behind it wins.
  const rule = scanCssRules(css).find(
    (one) => normalize(one.selector) === wanted && !one.body.match(SIGNS)?.includes('{'),
  );
  const declarations = rule ? parseDeclarations(rule.body) : new Map<string, string>();
  for (const [property, value] of Object.entries(styles)) {
    if (value === null) declarations.delete(property);
    else declarations.set(property, value);
  }
  const written = [...declarations].map(([property, value]) => ` ${property}: ${value};`).join('');
  if (rule && JSON.stringify([...declarations]) === JSON.stringify([...parseDeclarations(rule.body)])) return css;
  if (rule) return `${css.slice(0, rule.start)}${rule.selector} {${written} }${css.slice(rule.end)}`;
  if (declarations.size === 0) return css;
  return `${css}${css === '' || css.endsWith('\n') ? '' : '\n'}${selector} {${written} }\n`;
}

const withoutComments = (css: string) => css.replace(SIGNS, (sign) => (sign.startsWith('/*') ? ' ' : sign));

function normalize(selector: string): string {
  const bare = withoutComments(selector).trim();
  return bare.replaceAll(/\s+/g, ' ').replaceAll(/\s*([>+~,])\s*/g, '$1');
}
