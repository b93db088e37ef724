/*
 * Holds the state behind the album page: the photos, the filter, the column count, the preview and
 * the selection. A tap opens the preview or toggles a photo, depending on whether a selection is
 * going on. Both ways to delete pass through `remove`, which asks first and then reads the list
 * anew from the store.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import { clamp } from '../../kit/numbers.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { useLayer } from '../../kit/ui/layers/layers.ts'
import { askConfirm } from '../../shell/notices/notices.ts'
import { type AlbumItem, albumstore } from '../../shell/stores/album.ts'

const COLUMNS_KEY = 'rerev_album_cols'
const FEWEST_COLUMNS = 2
const MOST_COLUMNS = 4

function storedColumns() {
  // A missing, fractional or out-of-range value falls back to 3, for instance a stored "5".
  const stored = Number(deviceStorage.text(COLUMNS_KEY))
  return Number.isInteger(stored) && stored >= FEWEST_COLUMNS && stored <= MOST_COLUMNS ? stored : 3
}

export function useAlbum() {
  // Shallow, so the view follows only when the whole list is replaced, as `remove` does.
  const photos = shallowRef(albumstore.list())
  const filter = ref('all')
  const columns = ref(storedColumns())
  const isSelecting = ref(false)
  const selected = reactive(new Set<string>())
  const previewed = shallowRef<AlbumItem>()

  const shown = computed(() =>
    photos.value.filter(({ sourceType }) => filter.value === 'all' || sourceType === filter.value),
  )
  // Also true when the filter shows no photo, since `every` holds for an empty list.
  const areAllSelected = computed(() => shown.value.every(({ id }) => selected.has(id)))

  function setAlbumColumns(wanted: number) {
    const count = clamp(wanted, FEWEST_COLUMNS, MOST_COLUMNS)
    // At either end the clamped count equals the current one, and nothing is written.
    if (count === columns.value) return
    columns.value = count
    deviceStorage.setText(COLUMNS_KEY, String(count))
  }

  function select({ id }: AlbumItem) {
    isSelecting.value = true
    selected.add(id)
  }

  function tap(photo: AlbumItem) {
    if (!isSelecting.value) previewed.value = photo
    else if (!selected.delete(photo.id)) select(photo)
  }

  function toggleAll() {
    // Selecting adds only the photos shown, but clearing empties the whole selection, including
    // photos that the filter hides.
    if (areAllSelected.value) selected.clear()
    else shown.value.forEach(select)
  }

  function endSelection() {
    isSelecting.value = false
    selected.clear()
  }

  useLayer(isSelecting, endSelection, null) // The back key ends the selection before it leaves the page

  async function remove(ids: string[], question: string, icon: string) {
    if (!(await askConfirm(question, { icon, title: '删除图片', danger: true }))) return false
    // False means declined or not removed; the callers then leave the preview or the selection as
    // it was.
    if (!albumstore.remove(ids)) return false
    photos.value = albumstore.list()
    return true
  }

  async function deletePreviewed() {
    if (previewed.value && (await remove([previewed.value.id], '删除这张图片？', '🖼️')))
      previewed.value = undefined
  }

  async function deleteSelectedPhotos() {
    // The ids are copied before the question appears, so what is deleted matches the number the
    // user confirmed.
    if (selected.size && (await remove([...selected], `删除选中的 ${selected.size} 张图片？`, '🗑️')))
      endSelection()
  }

  return {
    photos,
    shown,
    filter,
    columns,
    isSelecting,
    selected,
    areAllSelected,
    previewed,
    setAlbumColumns,
    select,
    tap,
    toggleAll,
    endSelection,
    deletePreviewed,
    deleteSelectedPhotos,
  }
}
