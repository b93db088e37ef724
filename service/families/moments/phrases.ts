// What characters post and comment when no model is configured.
import type { PictureName } from '../../writer/bundledMedia.ts'

/** For a day on which nothing else is left to tell. */
export const snapshots = [
  '抬头看见月亮，站着看了一会儿。',
  '今天的晚饭是一碗热汤面，汤都喝完了。',
  '泡了一壶茶，什么都不想做的半小时。',
  '翻到以前拍的海。有点想再去一次。',
  '一只橘猫挡在路中间，谁来都不让。',
  '旧书里夹着别人的字条，看了两遍又放了回去。',
  '收拾抽屉，找出一叠旧车票，一张也没舍得扔。',
]

/** The bundled picture that goes with a text; the first that fits is taken. */
export const illustrations: [RegExp, PictureName][] = [
  [/猫/, 'cat'],
  [/可颂|面包|吐司/, 'croissants'],
  [/汤面|面馆|碗面|吃面/, 'noodles'],
  [/车票/, 'tickets'],
  [/伞/, 'umbrella'],
  [/下雨|雨声|雨天/, 'rain-window'],
  [/月亮/, 'moon'],
  [/茶/, 'tea'],
  [/海/, 'sea'],
  [/火车|夜车/, 'train'],
  [/录音|话筒/, 'microphone'],
  [/梅/, 'plum'],
  [/书/, 'book'],
  [/凌晨|天没亮/, 'dawn'],
]

export const onPictures = ['拍得真好，这是在哪儿？', '看了好一会儿。', '这张我存下了。', '下次带上我。']
export const onOthers = [
  '看到了，替你记着。',
  '很像你会遇到的事。',
  '后来呢？',
  '改天细说。',
  '你的日子总是有声有色的。',
]
