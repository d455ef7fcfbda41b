/** Ends the run with one line that any tool can read: "N passed, N failed, N skipped". */
export default class ClosingLineReporter {
  onTestRunEnd(files) {
    const count = { passed: 0, failed: 0, skipped: 0, pending: 0 };
    for (const file of files) {
      const states = [...file.children.allTests()].map((test) => test.result().state);
      for (const state of states) count[state]++;
      // A file that could not be read or prepared failed without a failed test.
      if (file.state() === 'failed' && !states.includes('failed')) count.failed++;
    }
    console.log(`${count.passed} passed, ${count.failed} failed, ${count.skipped + count.pending} skipped`);
  }
}
