// Loaded before everything else: Node fixes the number of its threads at the first disk call. With its usual four,
// four calls that hang on a dead network drive would stop every save.
process.env.UV_THREADPOOL_SIZE ??= '32'
