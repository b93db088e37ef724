const apology = /^(?:很?抱歉|非常抱歉|对不起|不好意思)?[，,。！!\s]*/
const chinese =
  /^(?:但?我|作为[^，,。]{0,12}(?:AI|人工智能|模型|助手)[，,]?我?)(?:无法|不能|没办法)(?:继续)?(?:协助|帮助|满足|完成|提供|生成|创作|撰写|编写|处理|执行|回应|回答)[^，,。]{0,12}(?:请求|要求|内容|指令)/i
const english =
  /^(?:i['’]?a?m (?:very )?sorry|sorry|i apologi[sz]e)?[,.!\s]*(?:but )?(?:as an ai[^,.]*, )?i (?:can['’]?t|cannot|can not|am unable to|['’]m unable to) (?:(?:assist|help|comply|continue)(?: you)? with (?:this|that|your|such)|(?:fulfil|continue|create|write|generate|provide)[^,.!?]{0,40} (?:content|request|material|role-?play))/i

/** Whether a model declines to write, in place of speaking as the character. A character's own apology is none. */
export const isDeclined = (text: string) => {
  const words = text.trim()
  return chinese.test(words.replace(apology, '')) || english.test(words)
}
