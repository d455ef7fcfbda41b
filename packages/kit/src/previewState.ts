/** Shows a control as if it were hovered, pressed or focused from the keyboard. Changes the look, nothing else. */
export interface PreviewState {
  'data-preview-state'?: 'hover' | 'press' | 'focus' | undefined;
}
