const fillers =
  /你?还?记不?记得|我们?(之前|以前|上次|那次|曾经)?(有没有)?(说|聊|提|讲)过?(的|了)?|(之前|以前|上次|那次|昨天|今天|前天|刚才|什么时候|哪一?天|是不是|有没有|帮我|找一?(下|找)|关于|那个|哪个|什么|来着|[我你他她它]们?|[的了吗呢吧啊呀过])/g

/** What to look for in old messages when the user asks about them: the longest words first, then their parts. */
export function searchWords(question: string): string[] {
  const words = question
    .replace(fillers, ' ')
    .split(/[^\p{Script=Han}\p{L}\p{N}]+/u)
    .filter((word) => word.length > 1)
    .sort((one, other) => other.length - one.length)
  const parts = words.flatMap((word) =>
    word.length > 2 && /\p{Script=Han}/u.test(word)
      ? Array.from({ length: word.length - 1 }, (_, from) => word.slice(from, from + 2))
      : [],
  )
  return [...new Set([...words, ...parts])].slice(0, 12)
}
