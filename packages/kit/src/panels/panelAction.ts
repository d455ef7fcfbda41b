export interface PanelAction {
  /** Tells actions apart: another action gets a fresh button. */
  key: string;
  label: string;
  run?: (() => void) | undefined;
  /** Why it cannot be taken now. */
  block?: string | null | undefined;
  /** Taking it starts an agent. */
  starts?: boolean | undefined;
}
