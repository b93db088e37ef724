/** The options of a request that posts `body` as JSON, or nothing without one. */
export const jsonPost = (body?: unknown, headers: Record<string, string> = {}) => ({
  method: 'POST',
  headers: { 'Content-Type': 'application/json', ...headers },
  body: JSON.stringify(body),
})
