/** Scripts that do not run, or that do not do the same twice. */
import type { AnyNode } from 'acorn';
import { full } from 'acorn-walk';
import { folderOf } from '../../references/projectPaths.ts';
import { isNamed } from '../../gsap/evaluate.ts';
import { isRun, parseRunnable, type ScriptBlock } from '../codeBlocks.ts';
import type { LintContext } from '../context.ts';
import { findPastedLibraries } from '../pastedLibraries.ts';
import { snippetOf } from '../places.ts';
import type { Rule } from '../rule.ts';
import { findShaders } from '../shaders.ts';

/**
 * Reports scripts that cannot be parsed, calls whose results differ between page loads, risky
 * powers in shaders, broken import maps, and paths that start at the server's root. All but the
 * last work on script text and turn offsets in it into places through locate. The parsed tree
 * comes from script.program(); when there is none, the syntax rule parses again to learn the
 * reason, while the search for chance values gives up. A broken script is therefore not searched
 * for such calls until it parses.
 */
export const scriptRules: Rule<LintContext>[] = [
  {
    code: 'invalid_inline_script_syntax',
    severity: 'error',
    *check({ scripts, locate }) {
      for (const script of scripts.filter(isRun)) {
        // A missing tree does not say what went wrong, so the script is parsed once more for its
        // error. If that parse succeeds, there is nothing to report.
        const failure = script.program() ? null : syntaxErrorOf(script);
        if (!failure) continue;
        yield {
          ...locate(script, failure.offset),
          message: `Invalid script syntax: ${failure.message}. The browser runs nothing of this script, so whatever it draws or moves is missing.`,
          fixHint: 'Correct the script at this place. Everything in it counts again as soon as it can be parsed.',
        };
      }
    },
  },
  {
    code: 'non_deterministic_code',
    severity: 'error',
    *check({ scripts, locate }) {
      for (const script of scripts) {
        for (const { node, name } of findChance(script)) {
          yield {
            ...locate(script, node.start),
            snippet: snippetOf(script.content.slice(node.start, node.end)),
            message: `${name} gives another value each time the page is loaded. A film is rendered by several pages at once, so its frames do not fit together.`,
            fixHint: 'Use Math.random(): in a film it gives each page the same numbers.',
          };
        }
      }
    },
  },
  {
    code: 'shader_unbounded_cosine_pow',
    severity: 'warning',
    *check({ scripts, locate }) {
      for (const script of scripts) {
        for (const { text, start, isExact } of findShaders(script)) {
          // The first argument must be a bare cos or sin call, with at most one further level of
          // parentheses inside. "pow(cos(t * (a + b)), 4.0)" matches, while "pow(cos(x) * 0.5 +
          // 0.5, 2.0)" and a call wrapped in max or abs do not.
          for (const match of text.matchAll(/\bpow\s*\(\s*((?:cos|sin)\s*\((?:[^()]|\([^()]*\))*\))\s*,/g)) {
            yield {
              ...(isExact ? locate(script, start + match.index) : {}),
              snippet: snippetOf(match[0]),
              message: `The shader raises ${match[1]} to a power. It is negative for half of its turn, where pow() is undefined: some graphics cards draw black or flickering pixels there.`,
              fixHint: `Keep it from going below 0: pow(max(${match[1]}, 0.0), …) or pow(abs(${match[1]}), …).`,
            };
          }
        }
      }
    },
  },
  {
    code: 'import_map_invalid',
    severity: 'warning',
    *check({ scripts, locate }) {
      for (const script of scripts.filter(({ type }) => type === 'importmap')) {
        // Parsed only for the exception; the result is not used.
        try {
          JSON.parse(script.content);
        } catch (failure) {
          yield {
            ...locate(script, 0),
            snippet: snippetOf(script.content),
            message: `This import map is not valid JSON (${(failure as Error).message}). The browser ignores it, and preview cannot map root module paths ("/assets/x.js") to the project.`,
            fixHint: 'Make the import map valid JSON: double-quoted keys and values, no trailing commas.',
          };
        }
      }
    },
  },
  {
    code: 'root_path_missing_in_preview',
    severity: 'warning',
    *check({ elements, options }) {
      // The number of folders tells how many steps lead up to the project root. Splitting an empty
      // path gives one empty name, which would count as a step, so empty names are dropped.
      const up = folderOf(options.filePath ?? '')
        .split('/')
        .filter((name) => name !== '');
      for (const element of elements) {
        for (const name of ['src', 'href', 'poster']) {
          const path = element.getAttribute(name)?.trim() ?? '';
          // Exactly one leading slash is meant; two begin an address on another host. Links are
          // left out because they lead to a page instead of loading a file.
          if (!/^\/(?!\/)/.test(path) || element.tagName === 'a') continue;
          // For a page in "scenes/intro", "/assets/x.png" becomes "../../assets/x.png". For a page
          // at the root it becomes "assets/x.png".
          const relativePath = `${'../'.repeat(up.length)}${path.slice(1)}`;
          yield {
            element,
            message: `"${path}" starts at the server's root. Render and snapshot serve the project there, but Studio's preview serves it under the project's own path, so the preview cannot find this file.`,
            fixHint: `Use "${relativePath}" instead.`,
          };
        }
      }
    },
  },
];

/**
 * Parses only to catch the exception, and gives null when the script parses after all.
 */
function syntaxErrorOf(script: ScriptBlock): { message: string; offset: number } | null {
  try {
    parseRunnable(script);
    return null;
  } catch (failure) {
    const { message, pos = 0 } = failure as SyntaxError & { pos?: number };
    // The parser ends its message with line and column, as in "Unexpected token (3:14)". These
    // count from the start of the script, so they are cut and the offset is handed on to locate
    // instead.
    return { message: message.replace(/ \(\d+:\d+\)$/, ''), offset: pos };
  }
}

/**
 * A cheap look at the text that spares most scripts the walk through their tree. It must name the
 * same calls as chanceOf, because a name missing here is never looked for there.
 */
const CHANCE = /\b(?:getRandomValues|randomUUID)\b/;

/** Calls that answer something else each time. `Math.random` and all clocks follow the film's time. */
function findChance(script: ScriptBlock): { node: AnyNode; name: string }[] {
  const program = CHANCE.test(script.content) ? script.program() : null;
  if (!program) return [];
  const libraries = findPastedLibraries(script);
  const found: { node: AnyNode; name: string }[] = [];
  // The walk reaches inner nodes before the ones around them, so the calls are sorted by position
  // at the end.
  full(program, (node) => {
    const name = chanceOf(node);
    // A call is forgiven only when it lies wholly inside the range of a pasted library.
    if (name && !libraries.some(({ start, end }) => node.start >= start && node.end <= end)) found.push({ node, name });
  });
  return found.toSorted((a, b) => a.node.start - b.node.start);
}

function chanceOf(node: AnyNode): string | null {
  // Only calls through a member count, so a bare randomUUID() is passed over. The object in front
  // is not examined, which lets window.crypto.randomUUID() count as well.
  if (node.type !== 'CallExpression' || node.callee.type !== 'MemberExpression') return null;
  const { property } = node.callee;
  const name = ['getRandomValues', 'randomUUID'].find((one) => isNamed(property, one));
  return name ? `crypto.${name}()` : null;
}
