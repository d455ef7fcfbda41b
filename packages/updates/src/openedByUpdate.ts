import { takeEarlierFailure } from './earlierFailure.ts';

/** An install has started this copy, which then comes to the front. */
export const isOpenedByUpdate = process.env.VNA_STARTED_BY_UPDATE === '1';
delete process.env.VNA_STARTED_BY_UPDATE;

/** What that install has to say, where it has replaced nothing. */
export const toldByInstall = takeEarlierFailure(process.env);
