/** The options of a request that posts `body` as JSON, or nothing without one. */
export const jsonPost = (body?: unknown) => ({
  method: 'POST',
  headers: { 'Content-Type': 'application/json' },
  body: JSON.stringify(body),
})
