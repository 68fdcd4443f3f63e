const testFiles = ['relay', 'renderApi', 'control', 'coediting', 'coeditingWalk'] as const

/**
 * The first of twelve ports that a test file has for itself: what starts again must find its own one free. Test files share
 * a process, and the system lends the ports above these.
 */
export const testPortsOf = (testFile: (typeof testFiles)[number]): number =>
  10_000 + ((process.pid % 350) * testFiles.length + testFiles.indexOf(testFile)) * 12
