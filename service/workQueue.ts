/** Runs what it is given one after another: work that takes much memory never does so twice at once. */
export function workQueue() {
  let last: Promise<unknown> = Promise.resolve()
  return <Result>(work: () => Promise<Result>): Promise<Result> => {
    const result = last.then(work)
    last = result.catch(() => {}) // The caller gets the failure; the queue goes on
    return result
  }
}
