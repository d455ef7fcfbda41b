/** Ends the run with one line that any tool can read: "N passed, N failed, N skipped". */
export default class ClosingLineReporter {
  onTestRunEnd(files) {
    const count = { passed: 0, failed: 0, skipped: 0, pending: 0 };
    for (const file of files) for (const test of file.children.allTests()) count[test.result().state]++;
    const broken = files.filter(
      (file) => file.state() === 'failed' && [...file.children.allTests()].length === 0,
    ).length;
    console.log(`${count.passed} passed, ${count.failed + broken} failed, ${count.skipped + count.pending} skipped`);
  }
}
