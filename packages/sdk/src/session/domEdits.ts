/** What a hand or a field has done to one element, as operations of a session. */
import type { DomEditChange } from '@vantora/studio-contracts/edits/domEditChange.ts';
import type { ElementName } from './elements.ts';
import type { SessionOperation } from './operations.ts';
import { FIELDS } from './patchPaths.ts';

/** All styles as one operation, first; words and attributes in their order. */
export function domEditToSessionOps(target: ElementName, changes: readonly DomEditChange[]): SessionOperation[] {
  const styles = changes.filter(({ type }) => type === 'inline-style').map(({ property, value }) => [property, value]);
  const others = changes.flatMap(({ type, property, value }): SessionOperation[] => {
    if (type === 'inline-style') return [];
    if (type === 'text-content') return [{ type: 'setText', target, value: value ?? '' }];
    const name = type === 'attribute' && !property.startsWith('data-') ? `data-${property}` : property;
    const [field] = Object.entries(FIELDS.timing).find(([, attribute]) => attribute === name) ?? [];
    // Times have an operation of their own, which checks them and takes linked clips along.
    if (field) return [{ type: 'setTiming', target, [field]: readTime(value) }];
    return [{ type: 'setAttribute', target, name, value }];
  });
  return styles.length > 0 ? [{ type: 'setStyle', target, styles: Object.fromEntries(styles) }, ...others] : others;
}

/** A start may be words: "intro + 1". */
const readTime = (value: string | null) => (value === null || Number.isNaN(Number(value)) ? value : Number(value));
