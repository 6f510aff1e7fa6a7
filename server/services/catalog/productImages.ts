import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Product } from '../../model/catalog/product.ts';
import { getUploadsDir } from '../../utils/pathUtils.ts';

const FOLDER = 'products';
const UPLOADED_PATTERN = /^\/uploads\/products\/(?!\.{1,2}$)([^/\\]+)$/;

/** Path of an uploaded image, as stored in the product. */
export const productImagePath = (fileName: string) => `/uploads/${FOLDER}/${fileName}`;

/**
 * Deletes the file of an image that a product no longer uses, unless other products do. Images with external URLs are
 * ignored.
 */
export async function deleteProductImageFile(image: string | null): Promise<void> {
  const [, fileName] = UPLOADED_PATTERN.exec(image ?? '') ?? [];
  if (!fileName) return;
  try {
    if (await Product.count({ image })) return;
    await rm(join(getUploadsDir(), FOLDER, fileName), { force: true });
  } catch (error) {
    console.error('Error deleting product image:', error);
  }
}
