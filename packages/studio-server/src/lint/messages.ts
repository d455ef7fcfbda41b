/*
 * Messages to and from a lint worker: the `id` of a request comes back with its result or its
 * error text.
 */
import type { LintOptions, LintResult } from '@vantora/core/lint/finding.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';

/** One page, or the project in a folder. */
export type LintRequest = { html: string; opts?: LintOptions } | { project: Folder };

export type ToLintWorker = LintRequest & { id: number };
export type FromLintWorker = { ready: true } | { id: number; result: LintResult } | { id: number; error: string };
