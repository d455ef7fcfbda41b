/** Lines up a recording session, one after another: it takes minutes, and a few hundred MB. */
import { answerQuestions } from '@vantora/system/process/askedHelper.ts';
import { analyzeSession, type AnalysisJob } from './analyzeSession.ts';

answerQuestions((job: AnalysisJob, options) => analyzeSession(job, options));
