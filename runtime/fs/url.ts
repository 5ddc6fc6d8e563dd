// An HTTP address and the requests to it. A request never rejects: it resolves with its one answer, whose `error`
// tells that it did not complete.

import { bringsFile } from '../../common/http/answerContent'
import { toErrorAnswer } from './http/errorAnswer'
import type { ProgressHandler, TransferOptions, UrlRequestOptions, UrlResponse } from './http/types'
import type { File } from './file'
import type { FS } from './fs'
import { internalType } from './location'

export class Url {
  /** Follows a transfer. Whoever sets it can stop the transfer by answering false. */
  onUploadProgress: ProgressHandler = () => true
  onDownloadProgress: ProgressHandler = () => true

  constructor(
    readonly fs: FS,
    public url: string,
  ) {}

  get(options: UrlRequestOptions = {}): Promise<UrlResponse> {
    return this.request(options.method ?? 'GET', options)
  }

  post(options?: UrlRequestOptions): Promise<UrlResponse> {
    return this.request('POST', options)
  }

  put(options?: UrlRequestOptions): Promise<UrlResponse> {
    return this.request('PUT', options)
  }

  delete(options?: UrlRequestOptions): Promise<UrlResponse> {
    return this.request('DELETE', options)
  }

  patch(options?: UrlRequestOptions): Promise<UrlResponse> {
    return this.request('PATCH', options)
  }

  head(options?: UrlRequestOptions): Promise<UrlResponse> {
    return this.request('HEAD', options)
  }

  request(method: string, options: UrlRequestOptions = {}): Promise<UrlResponse> {
    return this.fs.driver.httpRequest(this, method, options)
  }

  /** Stores the body of a successful answer in the file, or in a new temporary one. */
  async download(file?: File | null, options: UrlRequestOptions = {}): Promise<UrlResponse> {
    const target = file ?? this.fs.file(this.fs.driver.tempFileName(), internalType.temp)
    // The session knows the file before the transfer begins, so that a broken one is deleted, too.
    this.fs.track(target)
    const answer = await this.transfer('DOWNLOAD', { ...options, file: target })
    if (!bringsFile(answer.status)) return answer
    await target.renewPublicUrl()
    return { ...answer, file: target }
  }

  async upload(file: File | null | undefined, options: UrlRequestOptions = {}): Promise<UrlResponse> {
    if (!file) return toErrorAnswer('file missing')
    return this.transfer('UPLOAD', { ...options, file })
  }

  private async transfer(method: string, options: TransferOptions): Promise<UrlResponse> {
    try {
      this.fs.mustOwn(options.file)
      return await this.fs.driver.httpRequest(this, method, options)
    } catch (error) {
      return toErrorAnswer(error)
    }
  }
}
