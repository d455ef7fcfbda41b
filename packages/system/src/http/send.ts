import { type RequestInit, type Response, fetch } from 'undici';
import { dispatcher, patientDispatcher, publicDispatcher } from './dispatcher.ts';

/** `request` loads this with its first call: the client is a megabyte of code, and many starts ask nobody. */
export const send = (
  address: string | URL,
  init: Omit<RequestInit, 'dispatcher'>,
  { patient, publicOnly }: { patient: boolean; publicOnly: boolean },
): Promise<Response> =>
  fetch(address, { ...init, dispatcher: publicOnly ? publicDispatcher : patient ? patientDispatcher : dispatcher });
