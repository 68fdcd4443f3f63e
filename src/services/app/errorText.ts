/** What a person is told of a failure. */
export const errorText = (error: unknown, otherwise = 'Unknown error'): string =>
  (error instanceof Error && error.message) || otherwise
