// How long the service takes over an answer, and how long it keeps others waiting.

const AT_ONCE = 50
const ROUNDS = 12

/**
 * The service's own time for one answer: many at once keep it busy, and the best round is the one that other programs
 * disturbed least.
 * @param {(count: number) => string} pathOf @param {string} address @param {string} cookie
 */
export async function answerTime(pathOf, address, cookie) {
  const times = []
  for (let round = 0; round < ROUNDS; round++) {
    const start = performance.now()
    const answers = await Promise.all(
      Array.from({ length: AT_ONCE }, async (_, count) => {
        const response = await fetch(`${address}${pathOf(round * AT_ONCE + count)}`, { headers: { cookie } })
        return response.text()
      }),
    )
    times.push((performance.now() - start) / AT_ONCE)
    if (answers.some((answer) => !answer.includes('[{'))) throw new Error('A page came empty')
  }
  return Math.min(...times)
}

/**
 * Times a long piece of work, and the slowest answer to other requests meanwhile.
 * @template Result @param {string} address @param {() => Promise<Result>} start
 */
export async function timeBeside(address, start) {
  const ask = async () => {
    const asked = performance.now()
    await (await fetch(`${address}/api/health`)).text()
    return performance.now() - asked
  }
  await ask() // This process loads its HTTP client and connects
  const began = performance.now()
  const time = { took: 0, longestWait: 0 }
  const running = start().finally(() => {
    time.took = performance.now() - began
  })
  const watch = async () => {
    while (!time.took) time.longestWait = Math.max(time.longestWait, await ask())
  }
  const [result] = await Promise.all([running, watch()])
  return { ...time, result }
}

/** @param {number[]} times */
export const median = (times) => times.toSorted((one, other) => one - other)[times.length >> 1] ?? 0
