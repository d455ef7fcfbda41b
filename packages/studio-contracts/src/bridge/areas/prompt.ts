import { call } from '../entry.ts';

export interface Rewrite {
  kind: 'clearer' | 'bolder' | 'shorter';
  text: string;
}

export const promptBridge = {
  /** Null: there was nothing to better. */
  'prompt:improve': call<
    (wish: {
      idea: string;
      /** The video that it shall be like, in words. */
      reference?: string;
      /** The way on which the person has come. */
      path?: 'idea' | 'copy' | 'footage';
      purpose: 'video' | 'editing';
      model?: string;
    }) => Rewrite[] | null
  >({ tab: true }),
};
