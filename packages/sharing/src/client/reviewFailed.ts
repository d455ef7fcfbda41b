interface FailureFacts {
  /** How long the service asks to wait before the next try. */
  retryAfterMs?: number | undefined;
  /** What else the refusal tells. */
  details?: Record<string, unknown> | undefined;
  cause?: unknown;
}

/**
 * A call about a review that came to nothing. `status` is that of the answer, 0 where none came; `reason` is the service's
 * own word, or one of the client's. The words for the person are in `failureWords.ts`.
 */
export class ReviewFailed extends Error {
  override name = 'ReviewFailed';
  readonly status: number;
  readonly reason: string;
  readonly retryAfterMs: number | undefined;
  readonly details: Record<string, unknown> | undefined;

  constructor(status: number, reason = '', { cause, details, retryAfterMs }: FailureFacts = {}) {
    super(`review ${status} ${reason}`, { cause });
    this.status = status;
    this.reason = reason;
    this.retryAfterMs = retryAfterMs;
    this.details = details;
  }
}

export const isReviewFailure = (failure: unknown, reason: string): failure is ReviewFailed =>
  failure instanceof ReviewFailed && failure.reason === reason;

/** The same request would be refused again. A sign-in, a connection and a busy service can come right. */
export const isFinal = (failure: unknown): boolean =>
  failure instanceof ReviewFailed &&
  failure.status >= 400 &&
  failure.status < 500 &&
  ![401, 408, 429].includes(failure.status);
