/**
 * Describes one edit to an element: its kind, property and value.
 */
export interface DomEditChange {
  type: 'inline-style' | 'text-content' | 'attribute' | 'html-attribute' | 'ensure-id';
  property: string;
  /** Null removes. */
  value: string | null;
}
