/** Under this name the page and the clock of a worker speak with each other. */
export const FILM_TIME = '__vnaFilmTime';

/** Under this one the page finds what its workers begin with. */
export const WORKER_SCRIPT = '__vnaWorkerScript';

export interface WorkerStart {
  /** The film's own script. */
  address: string;
  isModule: boolean;
  /** The time on the film's clock, in milliseconds. */
  now: number;
}

/** Comes with a line to somebody who shares the worker. */
export const WORKER_SHARED = 'shared';

export interface WorkerOrder {
  id: number;
  now: number;
  /** There is a frame to be given; absent: only what has come meanwhile is done. */
  steps?: boolean;
}

export interface WorkerAnswer {
  id: number;
  isIdle: boolean;
  /** It has a canvas of the page. */
  draws: boolean;
}

/** What a worker says last, when it ends by itself. */
export const WORKER_ENDS = 'ends';
