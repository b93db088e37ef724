/*
 * Holds the choices for difficulty and for what happens after a fall, each a value with its label
 * and note. Option ties the values to the contract's types, so an unknown one doesn't compile.
 */
import type { Difficulty, FallRule } from '../../../contract/play/story.ts'

interface Option<Value> {
  value: Value
  label: string
  note: string
}

export const difficultyOptions: Option<Difficulty>[] = [
  { value: 'easy', label: '轻松', note: '判定好过，受伤更轻，适合想慢慢看故事' },
  { value: 'normal', label: '标准', note: '判定和受伤都按常态来' },
  { value: 'hard', label: '硬核', note: '开局体力只有 80，判定更难、受伤更重' },
]

/**
 * The note of "book" calls it the default, which has to agree with emptyWorldForm.
 */
export const fallRuleOptions: Option<FallRule>[] = [
  { value: 'book', label: '全书末才算', note: '倒下后要时光砂回档或续命烛站起来（默认）' },
  { value: 'chapter', label: '章末免费回', note: '倒下后本章走过的节点都免费回，不烧砂' },
  { value: 'none', label: '不倒', note: '体力止于 1，旁白无权判你死；适合只想看故事' },
]
