// Loaded before everything else, also by a Node that is far too old: `??=` and its like would end that without a word.
const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(
    `Hesk Editor needs Node.js 20.19 or newer, and this is ${process.versions.node}. Get it from https://nodejs.org`,
  )
  process.exit(1)
}

// Node fixes the number of its threads at the first disk call. With its usual four, four calls that hang on a dead
// network drive would stop every save.
if (process.env.UV_THREADPOOL_SIZE === undefined) process.env.UV_THREADPOOL_SIZE = '32'
