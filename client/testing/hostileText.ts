// Random mixtures of hostile text, for every renderer of message text.

const pieces = [
  '<img src=x onerror=alert(1)>¦<script>alert(1)</script>¦<svg/onload=alert(1)>¦<a href="javascript:alert(1)">',
  '![a](¦![img](¦[b](¦](¦)¦[¦]¦!¦"¦¦`¦```¦<¦>¦&¦\\¦\n¦ ¦*¦**¦_¦__¦=¦/¦\ufffc¦\ufffc0\ufffc¦\0¦&quot;¦&#34;¦&#x22;¦&lt;¦&amp;',
  'javascript:alert(1)¦ JaVa\tscript:alert(1)¦data:text/html,<script>¦data:image/svg+xml,<svg onload=alert(1)>',
  'https://a.cn/¦//a.cn¦/a.png¦ onerror=alert(1) ¦" onclick="alert(1)¦\' onmouseover=\'alert(1)',
  '/api/image/generated/¦x.png¦[music:a|b|¦|¦https://music.163.com/song?id=1¦src=¦<img src="¦<img src=/a.png>',
  '[微笑]¦[表情：¦[STICKER:¦你好¦style=¦（¦）',
].flatMap((row) => row.split('¦'))

const allowed: Record<string, string[]> = {
  BR: [],
  STRONG: [],
  EM: [],
  I: [],
  CODE: [],
  PRE: ['class'],
  SPAN: ['class', 'data-preview'],
  IMG: ['class', 'src', 'alt', 'loading'],
  A: ['href', 'target', 'rel'],
}

function isOurs(element: Element) {
  const address = element.getAttribute('src') ?? element.getAttribute('href') ?? '/'
  const names = allowed[element.tagName]
  return (
    names !== undefined &&
    element.getAttributeNames().every((name) => names.includes(name)) &&
    /^(https?:\/\/|\/(?!\/)|data:image\/)/i.test(address)
  )
}

/** The same numbers in every run, so that a failure can be looked at. */
function* numbers(seed: number) {
  let state = seed
  for (;;) {
    // A plain product would lose its low bits, and the numbers would soon repeat
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    yield state / 2 ** 32
  }
}

/** The first text whose markup holds an element, an attribute or an address that no renderer may write. */
export function findHarmfulText(render: (message: { role: string; content: string }) => string) {
  const random = numbers(7)
  const next = () => random.next().value ?? 0
  const box = document.createElement('div')
  for (let round = 0; round < 10_000; round++) {
    const content = Array.from(
      { length: 2 + next() * 14 },
      () => pieces[Math.floor(next() * pieces.length)],
    ).join('')
    box.innerHTML = render({ role: round % 2 ? 'assistant' : 'user', content })
    const strange = Array.from(box.querySelectorAll('*')).filter((element) => !isOurs(element))
    if (strange.length) return { content, strange: strange.map(({ outerHTML }) => outerHTML) }
  }
}
