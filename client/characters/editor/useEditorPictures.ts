import type { Ref } from 'vue'
import { showToast } from '../../shell/notices/notices.ts'
import { useGeneratedPictures } from '../shared/useGeneratedPictures.ts'
import { usePortrait } from '../shared/usePortrait.ts'

const portraitVerbs = { upload: '上传', delete: '删除', analyse: '分析' }

/** The shared picture blocks, in this editor's words. */
export function useEditorPictures(slug: Ref<string>) {
  const pictures = useGeneratedPictures(slug, {
    loadFailed: (reason) => showToast(`加载图片列表失败: ${reason}`, 'error'),
    deleted: () => showToast('已删除', 'success'),
    deleteFailed: (reason) => showToast(`删除失败: ${reason}`, 'error'),
  })
  const portrait = usePortrait(slug, {
    // The service adds a note when it kept the portrait but could not analyse it
    uploaded: (note) => note ?? '上传成功，已自动分析',
    deleted: '已删除',
    analysing: '分析中...',
    analysed: () => '分析完成',
    notAnalysed: () => '分析失败',
    failed: (reason) => `操作失败：${reason}`,
    onRequestFailure: (step, reason) =>
      showToast(step === 'load' ? '加载参考图失败' : `${portraitVerbs[step]}参考图失败: ${reason}`, 'error'),
  })
  return { pictures, portrait }
}
