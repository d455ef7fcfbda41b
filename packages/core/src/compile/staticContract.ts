import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
/** What the linter says about a page, as the reason why it cannot be played. */
import { lintComposition } from '../lint/lintComposition.ts';

export interface StaticCheck {
  isValid: boolean;
  missingKeys: string[];
  failureReason: FailureReason | null;
}

type FailureReason =
  | 'missing_composition_id'
  | 'missing_composition_dimensions'
  | 'missing_timeline_registry'
  | 'invalid_script_syntax'
  | 'invalid_static_vantora_contract';

/** The first word found in the findings' texts decides. */
const REASONS: [string, FailureReason][] = [
  ['data-composition-id', 'missing_composition_id'],
  ['data-width', 'missing_composition_dimensions'],
  ['data-height', 'missing_composition_dimensions'],
  ['window.__timelines', 'missing_timeline_registry'],
  ['script syntax', 'invalid_script_syntax'],
];

/** `path` is the page's own, from the project's folder. */
export async function checkStaticContract(html: string, path = FILM_PAGE): Promise<StaticCheck> {
  const { findings } = await lintComposition(html, { filePath: path, isSubComposition: path !== FILM_PAGE });
  const missingKeys = findings.filter(({ severity }) => severity === 'error').map(({ message }) => message);
  if (missingKeys.length === 0) return { isValid: true, missingKeys, failureReason: null };
  const text = missingKeys.join(' ').toLowerCase();
  const reason = REASONS.find(([word]) => text.includes(word))?.[1] ?? 'invalid_static_vantora_contract';
  return { isValid: false, missingKeys, failureReason: reason };
}
