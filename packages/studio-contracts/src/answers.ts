/** A refusal that the page shows as it stands. */
export interface Refused {
  ok: false;
  reason: string;
}

export type Outcome<Done = unknown> = ({ ok: true } & Done) | Refused;
